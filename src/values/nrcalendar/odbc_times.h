// The time form of the ODBC interface. Only callers that look into the structure include the headers of ODBC.
//
// Reading a timestamp raises a range error for fields outside the calendar, and a TIME_ERROR for a day or an hour that does not
// exist. Making one never fails: a time behind the calendar becomes 2099-12-31 23:59:59.999, one before it or no number becomes
// 1901-01-01, and that is what a database then stores.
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
