// Columns that must not be written without a value, because the table's definition says so.
#pragma once

#include <string_view>

#include "quillon/nrstruct_sql/connection.h"
#include "quillon/records/definitions.h"

namespace utility {

// Whether every row of the record has a value in each of these columns. If not, the message, which begins with `operation`, is
// reported and becomes the thread's last SQL error.
bool Check_Not_Null_Constraints(const nrstruct_sql::TDBCONNECTION& connection, std::string_view operation,
                                const TTABLECOLUMNS& table, const global::TUNIVAL& rows);

} // namespace utility
