// Finds statements in an SQL text that need special treatment.
#pragma once

#include <string_view>

namespace nrstruct_sql {

// Whether the text contains a COPY from STDIN or to STDOUT, as PostgreSQL reads it. Words in comments, quoted texts and quoted
// names do not count. With such a COPY, the client sends or receives the data, and ODBC has no functions for that.
bool copies_through_client(std::string_view sql);

// Whether the text contains a statement that ends its transaction, or goes back to a savepoint.
bool ends_transaction(std::string_view sql);

// Whether the text is a SET STATEMENT of MariaDB for a statement that has a result. Its driver does not expect one, leaves it
// unread, and crashes in the session's next call.
bool sets_variables_for_result(std::string_view sql);

} // namespace nrstruct_sql
