// Converts fetched values into the system's own values. buffer_element.h describes the conversion and its failures.
#pragma once

#include <cstdint>
#include <string_view>

#include "quillon/nrstruct_sql/buffers/fetch_buffer.h"
#include "quillon/nrstruct_sql/buffers/parameter_buffer.h"

namespace nrstruct_sql {

// The value in a row of a block that was read from a table. A NULL text becomes a valid empty one. `read_time`, the time at
// which the read began, becomes the first time of the value.
inline global::TUNIVALELEM Fetched_Row_To_Values(const CFETCHDATA& buffer, std::int32_t row, nrcalendar::TTIME read_time,
                                                 const TDBCONNECTION& connection) {
    return value_of(buffer.row(row), read_time, connection, NullText::valid);
}

// The value of a parameter. `time` becomes its first time.
inline global::TUNIVALELEM Param_Buffer_To_Value(global::TCOLUMNKIND kind, DINFO& buffer, nrcalendar::TTIME time,
                                                 const TDBCONNECTION& connection) {
    return value_of(buffer.element(kind), time, connection, NullText::not_valid);
}

// Writes into the data trace whether the absolute times of an operation are in UTC or in local time.
void Time_Display_Note(const TDBCONNECTION& connection, std::string_view operation);

} // namespace nrstruct_sql
