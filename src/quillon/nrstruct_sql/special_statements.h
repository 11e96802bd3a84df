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

// What a text may leave behind, whether it succeeds or not.
struct Effects {
    bool ends_transaction = false; // or goes back to a savepoint
    // If a transaction begins with a SAVEPOINT, PostgreSQL's driver rolls it back as a whole when the next statement fails.
    // Inside a client's transaction, Quillon executes `SELECT 1` before such a SAVEPOINT.
    bool sets_savepoint = false;
    // PostgreSQL's driver begins no transaction for a text whose first word is REINDEX, CLUSTER, CHECKPOINT or VACUUM, because
    // some of these statements cannot run in one. If there are other statements in the text, the server would commit them at
    // once. Quillon then puts a comment before the text, so that the driver does not find the word.
    bool begins_with_upkeep = false;
    bool changes_settings = false; // those in session_settings.h
    // On PostgreSQL, this also concerns the temporary tables of the session, and so the one with the client's parameters.
    bool removes_tables = false; // or empties them
    // MariaDB's locks outlive their transaction. Quillon releases them when the handle that has taken them is closed.
    bool locks_tables = false;
    // A call or a compound statement of MariaDB. Only such a text can end the client's transaction and continue, and can have
    // several results.
    bool runs_procedure = false;
};
Effects effects_of(std::string_view sql, Dialect dialect);

// Whether the text contains a statement that ends a transaction, or one for savepoints.
bool controls_transaction(std::string_view sql, Dialect dialect);

// Whether the text contains a COPY from STDIN or to STDOUT, as PostgreSQL reads it. With such a COPY, the client sends or
// receives the data, and ODBC has no functions for that.
bool copies_through_client(std::string_view sql);

// For SQLite's driver, which `knows_two_quotes`: returns another text that does the same, if the driver would misread this one.
// The other text has no comments, except those that protect names.
std::optional<std::string> readable_by_driver(std::string_view sql);

// For PostgreSQL: if the text contains a DEALLOCATE ALL, returns another text that keeps the statements that the driver has
// prepared.
std::optional<std::string> keeping_prepared(std::string_view sql);

// For a driver that `judges_by_text`: returns another text that does the same, if the driver would misread this one.
std::optional<std::string> hidden_from_driver(std::string_view sql);

// For a driver that `crashes_in_direct_execution`: whether the server can refuse to prepare the text with an error message that
// contains a "%". The message can quote the text. It can also contain the full name of a table, sequence or function that the
// server has looked for, and so the name of the database. For all texts except a few calls and SHOW statements, this is true.
bool may_crash_in_direct_execution(std::string_view sql);

} // namespace nrstruct_sql
