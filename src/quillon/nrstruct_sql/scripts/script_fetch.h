// Reads the rows of a script's statement.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

#include "quillon/nrstruct_sql/scripts/script_statement.h"

namespace nrstruct_sql {

// Sends a system alarm of the error kind. The SQL layer does not depend on the unit of the alarms, which sets this function at
// start.
inline void (*send_error_alarm)(std::string_view text) = nullptr;

struct FetchedRows {
    global::TUNIVAL rows; // a record; empty when there were no more
    bool success = false;
    bool has_more = false; // the limit has cut the request, and rows are left
};

// Reads the next rows of an executed statement: the requested number, but at most `row_limit`. After the last row, and for a
// statement without a result, it succeeds and returns none.
//
// A failure is reported with the caller's own operation text, and ends the result. Rows may be missing at that place, so
// nothing after it is read. The statement is freed if its connection proves broken.
FetchedRows FetchSqlStmt(TDBCONNECTION& connection, std::unique_ptr<TSCRIPTSTMT>& script, std::int32_t requested,
                         std::int32_t row_limit, std::string_view operation_text, const Caller& caller);

} // namespace nrstruct_sql
