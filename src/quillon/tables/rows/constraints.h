// Columns that must not be written without a value, because the table's definition says so.
#pragma once

#include <cstdint>
#include <string_view>

#include "quillon/nrstruct_sql/connection.h"
#include "quillon/state/definitions.h"

namespace utility {

// Whether every row of the record has a value in each of these columns. If not, the message, which begins with `operation`, is
// reported and becomes the thread's last SQL error. Of a write of one column, only that one counts.
bool Check_Not_Null_Constraints(const nrstruct_sql::TDBCONNECTION& connection, std::string_view operation,
                                const TTABLECOLUMNS& table, const global::TUNIVAL& rows, std::int32_t only_column = 0);

} // namespace utility
