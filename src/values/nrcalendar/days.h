// Local days and hours across a summer-time switch, and the boundaries of periods.
//
// All of it works in the local time of a zone (see `calendar.h`). Questions about a kind, a mark or a length never fail: where
// the calendar has no answer they give the ordinary one.
#pragma once

#include <cstdint>

#include "values/nrcalendar/calendar.h"

namespace nrcalendar {

// --- days and weeks

// Days since 1972-01-01; 0 for no time, a range error outside 32 bits.
std::int32_t Local_Day_Number(TTIME time, std::int32_t zone);

// The moment at which the local day of that number begins; 0.0 for a number of 0 or less.
TTIME Local_Day_Start(std::int32_t day_number, std::int32_t zone);

// The midnight before the time, and that of the Monday before it.
TTIME Local_Midnight(TTIME time, std::int32_t zone);
TTIME Week_Start(TTIME time, std::int32_t zone);

// 1 to 54. Week 1 is the week, Monday to Sunday, that holds 1 January.
std::int32_t Week_Number(TTIME time, std::int32_t zone);

// The difference of two wall-clock readings, and the rest of a reading, which has the sign of the divisor.
TINTERVAL Local_Diff(TTIME a, TTIME b, std::int32_t zone);
TINTERVAL Local_Mod(TTIME time, double divisor, std::int32_t zone);

// --- the hours of a day

// 82,800, 86,400 or 90,000 seconds. The days of a switch are found for zones one hour east of UTC.
std::int32_t Day_Length(TTIME time, std::int32_t zone);
inline std::int32_t Hours_In_Day(TTIME time, std::int32_t zone) { return Day_Length(time, zone) / 3600; }

// The same of the date that lies that many days after the given one. A range error for a date outside the calendar.
std::int32_t Hours_Of_Date(const Date& date, std::int32_t days_after, std::int32_t zone);

// Where a time lies in a day on which summer time begins or ends.
enum class HourNumberKind : std::uint8_t { Ordinary, AfterSkippedHour, AfterRepeatedHour };
HourNumberKind Hour_Number_Kind(TTIME time, std::int32_t zone);

// The hours of a day in the order in which they pass: 1 to 23, 24 or 25.
std::int32_t Hour_Number(TTIME time, std::int32_t zone);

// Which of the two hours with the same reading a time lies in when summer time ends.
enum class RepeatedHourMark : std::uint8_t { None, First, Second };
RepeatedHourMark Repeated_Hour_Mark(TTIME time, std::int32_t zone);
bool Is_Repeated_Local_Hour(const Date& date, std::int32_t hour, std::int32_t zone);

// --- periods

// Which boundary of a period is wanted.
enum class Alignment : std::uint8_t { After, AtOrAfter, Before, AtOrBefore };

// The boundaries of a period lie `base` seconds after the multiples of the period in local time. Periods up to an hour ignore
// summer time. TIME_ERROR for a period of 0 or less.
TTIME Align_To_Period(TTIME time, std::int32_t period, std::int32_t base, Alignment mode, std::int32_t zone);

// The first boundary after the time. Periods up to an hour follow the process's own offset in place of the zone.
TTIME Next_Boundary(std::int32_t period, std::int32_t base, TTIME time, std::int32_t zone);
TTIME Next_Boundary_Fixed(std::int32_t period, std::int32_t base, TTIME time, std::int32_t zone); // without summer time

// True when the reading in whole seconds is a multiple of the period.
bool Is_Period_Boundary(TTIME time, std::int32_t period, std::int32_t zone);

// --- calendar amounts

struct CalendarAmount {
    std::int32_t years = 0;
    std::int32_t months = 0;
    std::int32_t days = 0;
    double seconds = 0.0;
};

// Moves a time by amounts of local time: a day later the wall clock shows the same, and a day that the new month lacks becomes
// its last one. Up to an hour alone is plain arithmetic. A range error for a year outside the calendar.
TTIME Add_Calendar(TTIME time, const CalendarAmount& amount, std::int32_t zone);

} // namespace nrcalendar
