// Statements in a script's text that the program must know of.
#pragma once

#include <string_view>

namespace nrstruct_sql {

// Whether a statement of the text is a COPY from or to STDIN or STDOUT, as PostgreSQL reads it: words in comments, quoted texts
// and quoted names do not count. ODBC has no calls for the client as the other end.
bool copies_through_client(std::string_view sql);

// Whether a statement of the text ends its transaction, or goes back to a savepoint.
bool ends_transaction(std::string_view sql);

} // namespace nrstruct_sql
