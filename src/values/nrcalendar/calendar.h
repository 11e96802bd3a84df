// The calendar view of the system time: dates in UTC and in the local time of a zone, and the one summer-time rule.
//
// A zone is its offset: the seconds east of UTC without summer time, usually `Local_Offset()`. Summer time holds in every zone
// from the last Sunday of March, 01:00 UTC, to the last Sunday of October, 01:00 UTC, and adds the process-wide
// `Summer_Time_Shift()`; a shift of 0 switches it off. Dates reach from 1901 to 2099.
#pragma once

#include <cstdint>

#include "values/nrcalendar/clock.h"

namespace nrcalendar {

// --- the process's own zone; any thread may read and change it

std::int32_t Local_Offset();
std::int32_t Summer_Time_Shift();

// Both change at once. The kernel's zone arrives here when the application data ask for it.
void Set_Local_Offsets(std::int32_t local_offset, std::int32_t summer_shift);
void Set_Local_Offset(std::int32_t local_offset);

// Start of the unit: takes both from the operating system. Until then local time is UTC.
void InitLocalTimeOffset();

// Whole hours from -12 to +12.
constexpr bool Is_Valid_Zone_Offset(std::int32_t zone) { return zone >= -43'200 && zone <= 43'200 && zone % 3600 == 0; }

// --- summer time

struct TSUMMERPERIOD {
    TTIME Year_Start = 0.0;
    TTIME Summer_Start = 0.0;
    TTIME Summer_End = 0.0;
    bool empty() const { return !Less(Summer_Start, Summer_End); }
    bool contains(TTIME time) const { return Less_Equal(Summer_Start, time) && Less(time, Summer_End); }
};

// The period of the year that the time lies in; an empty one for 0.0 and for years that the calendar does not have.
// A range error in the last hours before 1901.
TSUMMERPERIOD Summer_Period(TTIME time, std::int32_t zone);
TSUMMERPERIOD Year_Period(std::int32_t year);

// The seconds between UTC and the zone's wall clock at that moment.
std::int32_t Offset_At(TTIME time, std::int32_t zone);

// The wall clock's reading as a number of seconds, and back. A reading of the repeated hour is taken as its second occurrence.
TTIME To_Local(TTIME time, std::int32_t zone);
TTIME From_Local(TTIME reading, std::int32_t zone);

// --- dates

bool Is_Leap_Year(std::int32_t year);

// A range error for a month outside 1 to 12.
std::int32_t Days_In_Month(std::int32_t month, std::int32_t year);

struct Date {
    std::int32_t year = 1972;
    std::int32_t month = 1;
    std::int32_t day = 1;
    bool operator==(const Date&) const = default;
};

// A range error unless the year is 1901 to 2099, the month 1 to 12 and the day 1 to 31.
void check_date(const Date& date);

// A date and the time since its midnight, at most 25 hours: the longest local day.
struct DayTime {
    Date date;
    Duration seconds{0};
    bool operator==(const DayTime&) const = default;
};

// A date and the time that a clock shows.
struct ClockTime {
    Date date = {};
    std::int32_t hour = 0;
    std::int32_t minute = 0;
    std::int32_t second = 0;
    std::int32_t millisecond = 0;
    bool operator==(const ClockTime&) const = default;
};

// Dates to times. TIME_ERROR for a day behind the month's end and for a reading inside the hour that summer time skips; a day
// below 1 counts back into the month before. A range error for a month outside 1 to 12 or more than 25 hours. A reading of the
// repeated hour is its second occurrence (standard time), or the first when `first_occurrence` is set.
TTIME Time_Of_UTC(const Date& date, Duration seconds = {});
TTIME time_of_utc_clock(const ClockTime& reading); // also a range error for a date that `check_date` refuses
TTIME Time_Of_Fixed(const Date& date, Duration seconds, std::int32_t zone); // without summer time
TTIME Time_Of_Zone(const Date& date, Duration seconds, std::int32_t zone, bool first_occurrence = false);
TTIME Time_Of_Local(const ClockTime& reading, std::int32_t zone, bool first_occurrence = false);

// Times to dates. These never fail: a time outside the calendar gives its first moment or its last millisecond.
DayTime Split_UTC(TTIME time);
DayTime Split_Zone(TTIME time, std::int32_t zone);
ClockTime Split_Local(TTIME time, std::int32_t zone);

// What a clock shows of a day's time, and back. The last half of a millisecond still belongs to its second; a range error for
// more than 25 hours or a negative time.
ClockTime clock_time(const DayTime& time);
Duration time_of_day(const ClockTime& reading);

// Monday is 0, Sunday 6. `Weekday_At` takes an offset that already holds the summer time.
std::int32_t Day_Of_Week(TTIME time, std::int32_t zone);
std::int32_t Weekday_At(TTIME time, std::int32_t offset);

} // namespace nrcalendar
