#include "values/nrcalendar/odbc_times.h"

#include <sqltypes.h>

#include "values/nrcalendar/calendar.h"

namespace nrcalendar::odbc {

namespace {

constexpr std::uint32_t nanoseconds_per_millisecond = 1'000'000;

TIMESTAMP_STRUCT to_timestamp(const ClockTime& shown) {
    return {.year = checked::to<SQLSMALLINT>(shown.date.year),
            .month = checked::to<SQLUSMALLINT>(shown.date.month),
            .day = checked::to<SQLUSMALLINT>(shown.date.day),
            .hour = checked::to<SQLUSMALLINT>(shown.hour),
            .minute = checked::to<SQLUSMALLINT>(shown.minute),
            .second = checked::to<SQLUSMALLINT>(shown.second),
            .fraction = checked::to<std::uint32_t>(shown.millisecond) * nanoseconds_per_millisecond};
}

// The date and time of the timestamp without its fraction of a second.
ClockTime whole_seconds(const TIMESTAMP_STRUCT& timestamp) {
    const ClockTime reading{.date = {timestamp.year, timestamp.month, timestamp.day},
                            .hour = timestamp.hour,
                            .minute = timestamp.minute,
                            .second = timestamp.second};
    check_date(reading.date);
    return reading;
}

} // namespace

TIMESTAMP_STRUCT To_Timestamp(TTIME time) { return to_timestamp(clock_time(Split_UTC(Round_To_Ms(time)))); }

TTIME From_Timestamp(const TIMESTAMP_STRUCT& timestamp) {
    const ClockTime reading = whole_seconds(timestamp);
    return Time_Of_UTC(reading.date, time_of_day(reading) + Duration(timestamp.fraction));
}

TIMESTAMP_STRUCT To_Timestamp_Local(TTIME time, std::int32_t zone) {
    return to_timestamp(Split_Local(Round_To_Ms(time), zone));
}

TTIME From_Timestamp_Local(const TIMESTAMP_STRUCT& timestamp, std::int32_t zone) {
    ClockTime reading = whole_seconds(timestamp);
    reading.millisecond = static_cast<std::int32_t>(timestamp.fraction / nanoseconds_per_millisecond);
    return Time_Of_Local(reading, zone);
}

} // namespace nrcalendar::odbc
