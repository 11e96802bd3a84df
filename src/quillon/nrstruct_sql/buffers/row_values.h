// Fetched values as system values; buffer_element.h says how they are converted and what is a failure.
#pragma once

#include <cstdint>
#include <string_view>

#include "quillon/nrstruct_sql/buffers/fetch_buffer.h"
#include "quillon/nrstruct_sql/buffers/parameter_buffer.h"

namespace nrstruct_sql {

// A row of a block read from a table, where a NULL text is a valid empty one. `read_time`, taken when the read began, becomes
// the value's first time.
inline global::TUNIVALELEM Fetched_Row_To_Values(const CFETCHDATA& buffer, std::int32_t row, nrcalendar::TTIME read_time,
                                                 const TDBCONNECTION& connection) {
    return value_of(buffer.row(row), read_time, connection, NullText::valid);
}

// A single value; `time` becomes its first time.
inline global::TUNIVALELEM Param_Buffer_To_Value(global::TCOLUMNKIND kind, DINFO& buffer, nrcalendar::TTIME time,
                                                 const TDBCONNECTION& connection) {
    return value_of(buffer.element(kind), time, connection, NullText::not_valid);
}

// Writes into the data trace how an operation's absolute times are to be read.
void Time_Display_Note(const TDBCONNECTION& connection, std::string_view operation);

} // namespace nrstruct_sql
