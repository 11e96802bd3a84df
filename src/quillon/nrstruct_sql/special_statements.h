// Finds statements in an SQL text that need special treatment, because a driver misreads them or does not notice their effect.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "foundation/text/sql_text.h"

namespace nrstruct_sql {

using sql_text::Dialect;
using sql_text::Words;

// Whether a statement of the text begins with one of these words. Parentheses and the beginning of an ODBC escape, such as
// "{?=", may come before the word. For a text without a ";", this looks at the first word only.
bool has_statement(std::string_view sql, Dialect dialect, Words words);

// Whether the text contains one of these words outside of comments, quoted texts and quoted names.
bool has_word(std::string_view sql, Dialect dialect, Words words);

// Whether the text contains a statement that ends its transaction, or goes back to a savepoint.
bool ends_transaction(std::string_view sql, Dialect dialect);

// Whether the text contains a statement that ends a transaction, or one for savepoints.
bool controls_transaction(std::string_view sql, Dialect dialect);

// Whether the text may change the format in which PostgreSQL sends times. The name of the setting can also be in a quoted text,
// as an argument of `set_config`.
bool may_change_time_format(std::string_view sql);

// Whether the text contains a COPY from STDIN or to STDOUT, as PostgreSQL reads it. With such a COPY, the client sends or
// receives the data, and ODBC has no functions for that.
bool copies_through_client(std::string_view sql);

// Whether the text may set MariaDB's autocommit mode in a way that the driver does not notice.
bool may_set_autocommit(std::string_view sql);

// Whether the text may lock tables of MariaDB until an UNLOCK TABLES.
bool locks_tables(std::string_view sql);

// Whether the text may choose the character set in which its session exchanges texts.
bool may_set_character_set(std::string_view sql, Dialect dialect);

// Returns the text with a blank in place of each comment and line end outside of quotes, and with a line end after it.
std::string without_comments(std::string_view sql, Dialect dialect);

// For PostgreSQL: if the text contains a DEALLOCATE ALL, returns another text that keeps the statements that the driver has
// prepared.
std::optional<std::string> keeping_prepared(std::string_view sql);

// For a driver that `judges_by_text`: returns another text that does the same, if the driver would misread this one.
std::optional<std::string> hidden_from_driver(std::string_view sql);

} // namespace nrstruct_sql
