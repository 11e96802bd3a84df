// PostgreSQL's COPY with the client as the other end, which ODBC has no calls for.
#pragma once

#include <string_view>

namespace nrstruct_sql {

// Whether a statement of the text is a COPY from or to STDIN or STDOUT, as PostgreSQL reads it: words in comments, quoted texts
// and quoted names do not count.
bool copies_through_client(std::string_view sql);

} // namespace nrstruct_sql
