// Checks that a write has a value for each column that must not be NULL by the table's definition.
#pragma once

#include <cstdint>
#include <string_view>

#include "quillon/nrstruct_sql/connection.h"
#include "quillon/state/definitions.h"

namespace utility {

// Whether every row of the record has a value in each of these columns. If not, a message that begins with `operation` is
// reported and becomes the thread's last SQL error. If the write sets only one column, only this column is checked.
bool Check_Not_Null_Constraints(const nrstruct_sql::TDBCONNECTION& connection, std::string_view operation,
                                const TTABLECOLUMNS& table, const global::TUNIVAL& rows, std::int32_t only_column = 0);

} // namespace utility
