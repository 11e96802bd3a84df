// Converts the time stamps of files. For dates in UTC see `Split_UTC` and `Time_Of_UTC`.
#pragma once

#include <ctime>

#include "values/nrcalendar/clock.h"

namespace nrcalendar::os {

// The time stamp is in seconds since 1970, as `stat` returns it. Throws a range error for a year outside 1901 to 2099.
TTIME From_OS_Time(std::time_t stamp);

} // namespace nrcalendar::os
