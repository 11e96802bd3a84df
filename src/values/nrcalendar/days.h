// Calculations with local days, hours and periods that are correct when summer time begins or ends.
//
// All functions work in the local time of a zone (calendar.h). The functions that return a kind, a mark or a length never fail:
// outside the calendar, they return the value of an ordinary day.
#pragma once

#include <cstdint>

#include "values/nrcalendar/calendar.h"

namespace nrcalendar {

// --- days and weeks

// The number of days since 1972-01-01, or 0 for "no time". Throws a range error if it does not fit into 32 bits.
std::int32_t Local_Day_Number(TTIME time, std::int32_t zone);

// The time at which the local day with this number begins, or 0.0 if the number is 0 or less.
TTIME Local_Day_Start(std::int32_t day_number, std::int32_t zone);

// The last midnight before the time, and the midnight at which its week (from Monday) began.
TTIME Local_Midnight(TTIME time, std::int32_t zone);
TTIME Week_Start(TTIME time, std::int32_t zone);

// 1 to 54. Weeks begin on Monday, and week 1 is the week that contains 1 January.
std::int32_t Week_Number(TTIME time, std::int32_t zone);

// The difference between two times in local time, and the remainder of a local time, which has the sign of the divisor.
TINTERVAL Local_Diff(TTIME a, TTIME b, std::int32_t zone);
TINTERVAL Local_Mod(TTIME time, double divisor, std::int32_t zone);

// --- the hours of a day

// 82,800, 86,400 or 90,000 seconds. The limits of the days on which summer time begins or ends are exact only for a zone one
// hour east of UTC.
std::int32_t Day_Length(TTIME time, std::int32_t zone);
inline std::int32_t Hours_In_Day(TTIME time, std::int32_t zone) { return Day_Length(time, zone) / 3600; }

// The number of hours of the day that is `days_after` days after the date. Throws a range error for a date outside the
// calendar.
std::int32_t Hours_Of_Date(const Date& date, std::int32_t days_after, std::int32_t zone);

// On a day on which summer time begins or ends: if a time is after the skipped or the repeated hour.
enum class HourNumberKind : std::uint8_t { Ordinary, AfterSkippedHour, AfterRepeatedHour };
HourNumberKind Hour_Number_Kind(TTIME time, std::int32_t zone);

// The number of the hour, counted from the start of the day: 1 to 23, 24 or 25.
std::int32_t Hour_Number(TTIME time, std::int32_t zone);

// When summer time ends, one hour occurs twice. The mark says if a time is in the first or in the second of these hours.
enum class RepeatedHourMark : std::uint8_t { None, First, Second };
RepeatedHourMark Repeated_Hour_Mark(TTIME time, std::int32_t zone);
bool Is_Repeated_Local_Hour(const Date& date, std::int32_t hour, std::int32_t zone);

// --- periods

// Selects a boundary of a period, relative to a given time.
enum class Alignment : std::uint8_t { After, AtOrAfter, Before, AtOrBefore };

// The boundaries of a period are the multiples of the period in local time, plus `base` seconds. Periods up to one hour ignore
// summer time. Throws TIME_ERROR for a period of 0 or less.
TTIME Align_To_Period(TTIME time, std::int32_t period, std::int32_t base, Alignment mode, std::int32_t zone);

// The first boundary after the time. Periods up to one hour use the offset of the process instead of `zone`.
TTIME Next_Boundary(std::int32_t period, std::int32_t base, TTIME time, std::int32_t zone);
TTIME Next_Boundary_Fixed(std::int32_t period, std::int32_t base, TTIME time, std::int32_t zone); // without summer time

// Returns true if the local time, rounded to seconds, is a multiple of the period.
bool Is_Period_Boundary(TTIME time, std::int32_t period, std::int32_t zone);

// --- calendar amounts

struct CalendarAmount {
    std::int32_t years = 0;
    std::int32_t months = 0;
    std::int32_t days = 0;
    double seconds = 0.0;
};

// Adds calendar units in local time: one day later, a clock shows the same time. If the new month does not have the day, the
// last day of the month is used. An amount that is only seconds, up to one hour, is simply added. Throws a range error for a
// year outside the calendar.
TTIME Add_Calendar(TTIME time, const CalendarAmount& amount, std::int32_t zone);

} // namespace nrcalendar
