#include "values/nrcalendar/days.h"

#include <algorithm>

#include "base/checked.h"
#include "base/float_math.h"

namespace nrcalendar {

namespace {

constexpr int day_seconds = 86'400;

// A midnight that was calculated from a local time can be slightly too early. This margin keeps it in the correct day.
constexpr double midnight_margin = 0.0001;

// The local day that contains the time, as the number of days since the epoch.
double local_day(TTIME time, std::int32_t zone) { return std::floor((To_Local(time, zone) + midnight_margin) / day_seconds); }

// For functions that must not fail: where the calendar ends, there is no summer time.
TSUMMERPERIOD period_or_none(TTIME time, std::int32_t zone) {
    try {
        return Summer_Period(time, zone);
    } catch (const errors::RANGE_ERROR&) {
        return {};
    }
}

bool within(TTIME time, TTIME start, TTIME end) { return Greater_Equal(time, start) && Less(time, end); }

void check_period(std::int32_t period) {
    if (period <= 0) throw TIME_ERROR("a period without length");
}

// The last multiple of the period that is not after this local time, plus `base`.
double boundary_at(double reading, std::int32_t period, std::int32_t base) {
    return reading - float_math::Mod_Float(reading, period) + base;
}

double aligned(double reading, std::int32_t period, std::int32_t base, Alignment mode) {
    const double boundary = boundary_at(reading, period, base);
    switch (mode) {
    case Alignment::After: return Greater_Equal(reading, boundary) ? boundary + period : boundary;
    case Alignment::AtOrAfter: return Greater(reading, boundary) ? boundary + period : boundary;
    case Alignment::Before: return Greater_Equal(boundary, reading) ? boundary - period : boundary;
    case Alignment::AtOrBefore: return Greater(boundary, reading) ? boundary - period : boundary;
    }
    checked::fail("alignment mode outside its list");
}

constexpr std::int32_t longest_fixed_period = 3600;

TTIME move_months(TTIME time, std::int32_t years, std::int32_t months, std::int32_t zone) {
    auto [date, seconds] = Split_Zone(time, zone);
    date.year = checked::add(checked::add(date.year, years), months / 12);
    date.month += months % 12;
    if (date.month > 12) {
        date.month -= 12;
        date.year = checked::add(date.year, 1);
    } else if (date.month < 1) {
        date.month += 12;
        date.year = checked::subtract(date.year, 1);
    }
    check_date(date);
    date.day = std::min(date.day, Days_In_Month(date.month, date.year));
    return Time_Of_Zone(date, seconds, zone);
}

} // namespace

std::int32_t Local_Day_Number(TTIME time, std::int32_t zone) {
    if (Equal(time, 0.0)) return 0;
    return checked::truncated<std::int32_t>(local_day(time, zone));
}

TTIME Local_Day_Start(std::int32_t day_number, std::int32_t zone) {
    return day_number <= 0 ? 0.0 : From_Local(static_cast<double>(day_number) * day_seconds, zone);
}

TTIME Local_Midnight(TTIME time, std::int32_t zone) { return From_Local(local_day(time, zone) * day_seconds, zone); }

TTIME Week_Start(TTIME time, std::int32_t zone) {
    const std::int32_t weekday = Day_Of_Week(time, zone);
    const TTIME midnight = Local_Midnight(time, zone);
    if (weekday == 0) return midnight;
    // One of the days before can have only 23 hours. Without the shift, the result would then be the Sunday before.
    return Local_Midnight(midnight - weekday * day_seconds + Summer_Time_Shift(), zone);
}

std::int32_t Week_Number(TTIME time, std::int32_t zone) {
    const TTIME new_year = Time_Of_Zone({Split_Zone(time, zone).date.year, 1, 1}, {}, zone);
    return (Local_Day_Number(time, zone) - Local_Day_Number(new_year, zone) + Day_Of_Week(new_year, zone)) / 7 + 1;
}

TINTERVAL Local_Diff(TTIME a, TTIME b, std::int32_t zone) { return To_Local(a, zone) - To_Local(b, zone); }

TINTERVAL Local_Mod(TTIME time, double divisor, std::int32_t zone) {
    return float_math::Mod_Float(To_Local(time, zone), divisor);
}

std::int32_t Day_Length(TTIME time, std::int32_t zone) {
    // The local day on which summer time begins or ends: how long before the change it starts and how long after it ends, for a
    // zone one hour east of UTC.
    constexpr int before = 7200;
    constexpr int after = 79'200;
    const std::int32_t shift = Summer_Time_Shift();
    const TSUMMERPERIOD period = period_or_none(time, zone);
    if (shift == 0 || period.empty()) return day_seconds;
    if (Greater_Equal(time, period.Summer_Start - before) && Less(time + shift, period.Summer_Start + after)) return 82'800;
    if (Greater_Equal(time + shift, period.Summer_End - before) && Less(time, period.Summer_End + after)) return 90'000;
    return day_seconds;
}

std::int32_t Hours_Of_Date(const Date& date, std::int32_t days_after, std::int32_t zone) {
    constexpr std::int32_t most_days = 24'855;
    check_date(date);
    if (days_after < -most_days || days_after > most_days) checked::fail("number of days outside its range");
    const TTIME noon = Time_Of_Zone(date, std::chrono::hours(12), zone);
    return Hours_In_Day(noon + static_cast<double>(days_after) * day_seconds, zone);
}

HourNumberKind Hour_Number_Kind(TTIME time, std::int32_t zone) {
    const TSUMMERPERIOD period = period_or_none(time, zone);
    if (period.empty() || Summer_Time_Shift() == 0) return HourNumberKind::Ordinary;
    const auto follows_on_its_day = [&](TTIME change) {
        return Greater_Equal(time, change) && Split_Zone(time, zone).date == Split_Zone(change, zone).date;
    };
    if (follows_on_its_day(period.Summer_Start)) return HourNumberKind::AfterSkippedHour;
    if (follows_on_its_day(period.Summer_End)) return HourNumberKind::AfterRepeatedHour;
    return HourNumberKind::Ordinary;
}

std::int32_t Hour_Number(TTIME time, std::int32_t zone) {
    const std::int32_t hour = Split_Local(time, zone).hour;
    switch (Hour_Number_Kind(time, zone)) {
    case HourNumberKind::AfterSkippedHour: return hour;
    case HourNumberKind::AfterRepeatedHour: return hour + 2;
    default: return hour + 1;
    }
}

RepeatedHourMark Repeated_Hour_Mark(TTIME time, std::int32_t zone) {
    const TSUMMERPERIOD period = period_or_none(time, zone);
    const std::int32_t shift = Summer_Time_Shift();
    if (period.empty()) return RepeatedHourMark::None;
    if (within(time, period.Summer_End - shift, period.Summer_End)) return RepeatedHourMark::First;
    if (within(time, period.Summer_End, period.Summer_End + shift)) return RepeatedHourMark::Second;
    return RepeatedHourMark::None;
}

bool Is_Repeated_Local_Hour(const Date& date, std::int32_t hour, std::int32_t zone) {
    try {
        check_date(date);
        const TTIME time = Time_Of_Local({.date = date, .hour = hour}, zone);
        const TTIME summer_end = Year_Period(date.year).Summer_End;
        return within(time, summer_end, summer_end + Summer_Time_Shift());
    } catch (const errors::Failure&) {
        return false;
    }
}

TTIME Align_To_Period(TTIME time, std::int32_t period, std::int32_t base, Alignment mode, std::int32_t zone) {
    check_period(period);
    if (period <= longest_fixed_period) return aligned(time + zone, period, base, mode) - zone;

    const double reading = aligned(To_Local(time, zone), period, base, mode);
    const TTIME result = From_Local(reading, zone);
    // If summer time begins or ends in between, the next boundary in local time can still be before the given time.
    if (mode == Alignment::After && Less_Equal(result, time)) return From_Local(reading + period, zone);
    return result;
}

TTIME Next_Boundary(std::int32_t period, std::int32_t base, TTIME time, std::int32_t zone) {
    if (period <= longest_fixed_period) return Next_Boundary_Fixed(period, base, time, Local_Offset());
    return Align_To_Period(time, period, base, Alignment::After, zone);
}

TTIME Next_Boundary_Fixed(std::int32_t period, std::int32_t base, TTIME time, std::int32_t zone) {
    check_period(period);
    return aligned(time + zone, period, base, Alignment::After) - zone;
}

bool Is_Period_Boundary(TTIME time, std::int32_t period, std::int32_t zone) {
    if (period <= 0) return false;
    try {
        return std::fmod(std::round(time) + Offset_At(time, zone), period) == 0;
    } catch (const errors::RANGE_ERROR&) {
        return false;
    }
}

TTIME Add_Calendar(TTIME time, const CalendarAmount& amount, std::int32_t zone) {
    const auto& [years, months, days, seconds] = amount;
    if (years != 0 || months != 0) {
        time = move_months(time, years, months, zone);
    } else if (days == 0 && std::abs(seconds) <= 3600) {
        return time + seconds;
    }
    if (days == 0 && seconds == 0) return time;
    const double reading = Add_Rounded(To_Local(time, zone), static_cast<double>(days) * day_seconds);
    return From_Local(Add_Rounded(reading, seconds), zone);
}

} // namespace nrcalendar
