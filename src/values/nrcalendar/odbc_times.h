// Converts times to the timestamps of the ODBC interface, and back. The structure is only declared here, so that not every
// caller has to include the ODBC headers.
//
// Reading a timestamp throws a range error for fields outside the calendar, and TIME_ERROR for a day or an hour that does not
// exist. Making a timestamp never fails: a time after the end of the calendar becomes 2099-12-31 23:59:59.999, and a time
// before its start or a NaN becomes 1901-01-01. A database then stores these dates.
#pragma once

#include <cstdint>
#include <string_view>

#include "values/nrcalendar/clock.h"

struct tagTIMESTAMP_STRUCT; // TIMESTAMP_STRUCT

namespace nrcalendar::odbc {

// The picture of an SQL literal, including the quotes.
inline constexpr std::string_view Literal_Mask = "'rrrr-mm-dd hh:mi:ss'";

// These use UTC. `To_Timestamp` rounds to milliseconds, `From_Timestamp` also reads the nanoseconds.
tagTIMESTAMP_STRUCT To_Timestamp(TTIME time);
TTIME From_Timestamp(const tagTIMESTAMP_STRUCT& timestamp);

// These use the local time of a zone with summer time, and whole milliseconds.
tagTIMESTAMP_STRUCT To_Timestamp_Local(TTIME time, std::int32_t zone);
TTIME From_Timestamp_Local(const tagTIMESTAMP_STRUCT& timestamp, std::int32_t zone);

} // namespace nrcalendar::odbc
