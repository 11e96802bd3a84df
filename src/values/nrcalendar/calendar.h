// Converts the system time to dates and back, in UTC and in the local time of a zone, and contains the rule for summer time.
//
// A zone is a number of seconds: its offset east of UTC without summer time, usually `Local_Offset()`. In every zone, summer
// time lasts from the last Sunday of March, 01:00 UTC, to the last Sunday of October, 01:00 UTC. It adds `Summer_Time_Shift()`,
// which is the same for the whole process; a shift of 0 means that there is no summer time. The calendar contains the years
// from 1901 to 2099.
#pragma once

#include <cstdint>

#include "values/nrcalendar/clock.h"

namespace nrcalendar {

// --- the zone of the process; any thread can read and change it

std::int32_t Local_Offset();
std::int32_t Summer_Time_Shift();

// Sets both values in one step. When the application data require it, the process uses the time zone of the kernel and sets it
// here.
void Set_Local_Offsets(std::int32_t local_offset, std::int32_t summer_shift);
void Set_Local_Offset(std::int32_t local_offset);

// Called at the start of the program. Reads both values from the operating system. Before that, local time is UTC.
void InitLocalTimeOffset();

// Valid offsets are whole hours from -12 to +12.
constexpr bool Is_Valid_Zone_Offset(std::int32_t zone) { return zone >= -43'200 && zone <= 43'200 && zone % 3600 == 0; }

// --- summer time

struct TSUMMERPERIOD {
    TTIME Year_Start = 0.0;
    TTIME Summer_Start = 0.0;
    TTIME Summer_End = 0.0;
    bool empty() const { return !Less(Summer_Start, Summer_End); }
    bool contains(TTIME time) const { return Less_Equal(Summer_Start, time) && Less(time, Summer_End); }
};

// The summer time of the year that contains the time. The period is empty for 0.0 and for years outside the calendar. Throws a
// range error for the last hours before 1901.
TSUMMERPERIOD Summer_Period(TTIME time, std::int32_t zone);
TSUMMERPERIOD Year_Period(std::int32_t year);

// The difference between UTC and the local time of the zone at this time, in seconds.
std::int32_t Offset_At(TTIME time, std::int32_t zone);

// Converts a time to local time as a number of seconds, and back. When summer time ends, one hour occurs twice; `From_Local`
// then returns the second occurrence.
TTIME To_Local(TTIME time, std::int32_t zone);
TTIME From_Local(TTIME reading, std::int32_t zone);

// --- dates

bool Is_Leap_Year(std::int32_t year);

// Throws a range error for a month outside 1 to 12.
std::int32_t Days_In_Month(std::int32_t month, std::int32_t year);

struct Date {
    std::int32_t year = 1972;
    std::int32_t month = 1;
    std::int32_t day = 1;
    bool operator==(const Date&) const = default;
};

// Throws a range error unless the year is 1901 to 2099, the month 1 to 12 and the day 1 to 31.
void check_date(const Date& date);

// A date and the time since its midnight. This time is at most 25 hours, the length of the longest local day.
struct DayTime {
    Date date;
    Duration seconds{0};
    bool operator==(const DayTime&) const = default;
};

// A date and the time of day as a clock shows it.
struct ClockTime {
    Date date = {};
    std::int32_t hour = 0;
    std::int32_t minute = 0;
    std::int32_t second = 0;
    std::int32_t millisecond = 0;
    bool operator==(const ClockTime&) const = default;
};

// These convert dates to times. They throw TIME_ERROR for a day after the end of the month, and for a local time in the hour
// that is skipped when summer time begins. A day below 1 counts back into the previous month. They throw a range error for a
// month outside 1 to 12 and for a time of day of more than 25 hours. In the hour that occurs twice when summer time ends, a
// local time means the second occurrence (standard time), or the first one if `first_occurrence` is set.
TTIME Time_Of_UTC(const Date& date, Duration seconds = {});
TTIME time_of_utc_clock(const ClockTime& reading);                          // also throws the errors of `check_date`
TTIME Time_Of_Fixed(const Date& date, Duration seconds, std::int32_t zone); // without summer time
TTIME Time_Of_Zone(const Date& date, Duration seconds, std::int32_t zone, bool first_occurrence = false);
TTIME Time_Of_Local(const ClockTime& reading, std::int32_t zone, bool first_occurrence = false);

// These convert times to dates. They never fail: a time outside the calendar gives the first or the last millisecond of the
// calendar.
DayTime Split_UTC(TTIME time);
DayTime Split_Zone(TTIME time, std::int32_t zone);
ClockTime Split_Local(TTIME time, std::int32_t zone);

// These convert between the time since midnight and the time that a clock shows. The milliseconds are rounded, but never up to
// the next second. They throw a range error for more than 25 hours and for a negative time.
ClockTime clock_time(const DayTime& time);
Duration time_of_day(const ClockTime& reading);

// Monday is 0, Sunday is 6. The offset of `Weekday_At` must already include summer time.
std::int32_t Day_Of_Week(TTIME time, std::int32_t zone);
std::int32_t Weekday_At(TTIME time, std::int32_t offset);

} // namespace nrcalendar
