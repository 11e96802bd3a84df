// The time form of the ODBC interface. Only callers that look into the structure include the headers of ODBC.
//
// All four raise a range error for fields outside the calendar, and a TIME_ERROR for a day or an hour that does not exist.
#pragma once

#include <cstdint>
#include <string_view>

#include "values/nrcalendar/clock.h"

struct tagTIMESTAMP_STRUCT; // TIMESTAMP_STRUCT

namespace nrcalendar::odbc {

// The picture of an SQL literal, quotes included.
inline constexpr std::string_view Literal_Mask = "'rrrr-mm-dd hh:mi:ss'";

// In UTC. Timestamps are made in whole milliseconds and read to the nanosecond.
tagTIMESTAMP_STRUCT To_Timestamp(TTIME time);
TTIME From_Timestamp(const tagTIMESTAMP_STRUCT& timestamp);

// In the local time of a zone, summer time included; whole milliseconds both ways.
tagTIMESTAMP_STRUCT To_Timestamp_Local(TTIME time, std::int32_t zone);
TTIME From_Timestamp_Local(const tagTIMESTAMP_STRUCT& timestamp, std::int32_t zone);

} // namespace nrcalendar::odbc
