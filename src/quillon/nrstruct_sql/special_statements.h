// Finds statements in an SQL text that need special treatment, because a driver misreads them or does not notice their effect.
#pragma once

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

// Whether the text contains a COPY from STDIN or to STDOUT, as PostgreSQL reads it. With such a COPY, the client sends or
// receives the data, and ODBC has no functions for that.
bool copies_through_client(std::string_view sql);

// Whether the text is a SET STATEMENT of MariaDB for a statement that has a result. Its driver does not expect one, leaves it
// unread, and crashes in the session's next call.
bool sets_variables_for_result(std::string_view sql);

} // namespace nrstruct_sql
