#include "values/nrcalendar/file_times.h"

#include "values/nrcalendar/calendar.h"

namespace nrcalendar::os {

TTIME From_OS_Time(std::time_t stamp) {
    const TTIME time = static_cast<double>(stamp) - seconds_from_1970;
    if (time < Time_Of_UTC({1901, 1, 1}) || time >= Time_Of_UTC({2100, 1, 1})) checked::fail("file time outside the calendar");
    return time;
}

} // namespace nrcalendar::os
