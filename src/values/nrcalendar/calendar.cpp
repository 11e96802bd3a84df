#include "values/nrcalendar/calendar.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cstddef>

#include "platform/time_zone.h"

namespace nrcalendar {

namespace {

namespace chrono = std::chrono;

constexpr std::int32_t first_year = 1901;
constexpr std::int32_t last_year = 2099;
constexpr chrono::sys_days epoch = chrono::year(1972) / 1 / 1;

// Both settings are in one atomic object, so that no thread reads the new offset together with the old shift.
struct LocalOffsets {
    std::int32_t offset = 0;
    std::int32_t summer_shift = 0;
};
constinit std::atomic<LocalOffsets> local_offsets{LocalOffsets{}};
static_assert(std::atomic<LocalOffsets>::is_always_lock_free);

constexpr TTIME midnight_utc(chrono::sys_days day) { return static_cast<double>((day - epoch).count()) * 86'400; }

constexpr TSUMMERPERIOD summer_of(chrono::year year) {
    constexpr int hour = 3600;
    return {.Year_Start = midnight_utc(year / chrono::January / 1) - hour,
            .Summer_Start = midnight_utc(year / chrono::March / chrono::Sunday[chrono::last]) + hour,
            .Summer_End = midnight_utc(year / chrono::October / chrono::Sunday[chrono::last]) + hour};
}

// This table contains the years in which nearly all times lie.
constexpr std::int32_t first_in_table = 1980;
constexpr auto summer_table = [] {
    std::array<TSUMMERPERIOD, 71> table;
    for (std::size_t i = 0; i < table.size(); ++i) table[i] = summer_of(chrono::year(first_in_table + static_cast<int>(i)));
    return table;
}();

constexpr bool in_table(std::int32_t year) {
    return year >= first_in_table && year < first_in_table + static_cast<std::int32_t>(summer_table.size());
}

chrono::year to_year(std::int32_t year) {
    if (year < int{chrono::year::min()} || year > int{chrono::year::max()}) checked::fail("year outside its range");
    return chrono::year(year);
}

// The date and time as a number of seconds since the epoch, without a conversion between time zones.
double reading_of(const Date& date, Duration seconds) {
    if (date.day > Days_In_Month(date.month, date.year)) throw TIME_ERROR("day behind the end of the month");
    if (seconds < Duration(0) || seconds > chrono::hours(25)) checked::fail("time of the day outside its range");
    const chrono::sys_days first = to_year(date.year) / chrono::month(static_cast<unsigned>(date.month)) / 1;
    return Add_Duration(midnight_utc(first + chrono::days(date.day) - chrono::days(1)), seconds);
}

} // namespace

std::int32_t Local_Offset() { return local_offsets.load(std::memory_order_relaxed).offset; }
std::int32_t Summer_Time_Shift() { return local_offsets.load(std::memory_order_relaxed).summer_shift; }

void Set_Local_Offsets(std::int32_t local_offset, std::int32_t summer_shift) {
    local_offsets.store({local_offset, summer_shift}, std::memory_order_relaxed);
}

void Set_Local_Offset(std::int32_t local_offset) {
    LocalOffsets old = local_offsets.load(std::memory_order_relaxed);
    while (!local_offsets.compare_exchange_weak(old, {local_offset, old.summer_shift}, std::memory_order_relaxed)) {
    }
}

void InitLocalTimeOffset() {
    const platform::TimeZone zone = platform::time_zone();
    Set_Local_Offsets(zone.offset, zone.summer_shift);
}

TSUMMERPERIOD Year_Period(std::int32_t year) {
    if (in_table(year)) return summer_table[static_cast<std::size_t>(year - first_in_table)];
    return summer_of(to_year(year));
}

TSUMMERPERIOD Summer_Period(TTIME time, std::int32_t zone) {
    if (Equal(time, 0.0)) return {};
    const TSUMMERPERIOD none{time, time, time};
    // The estimate counts years of 365 days and rounds. The result is the correct year or the next one.
    const double estimate = 1972 + std::round((time + zone) / (365 * 86'400));
    if (!(estimate >= first_year && estimate <= last_year + 1)) return none;

    auto year = static_cast<std::int32_t>(estimate);
    if (in_table(year)) {
        if (Less_Equal(Year_Period(year).Year_Start, time + zone)) return Year_Period(year);
        if (in_table(year - 1)) return Year_Period(year - 1);
    }
    if (Less(time, Time_Of_Fixed({year, 1, 1}, {}, zone))) --year;
    if (year < first_year) checked::fail("year outside the calendar");
    return year > last_year ? none : Year_Period(year);
}

std::int32_t Offset_At(TTIME time, std::int32_t zone) {
    return Summer_Period(time, zone).contains(time) ? checked::add(zone, Summer_Time_Shift()) : zone;
}

TTIME To_Local(TTIME time, std::int32_t zone) { return time + Offset_At(time, zone); }
TTIME From_Local(TTIME reading, std::int32_t zone) { return reading - Offset_At(reading - zone, zone); }

bool Is_Leap_Year(std::int32_t year) { return year != 0 && year % 4 == 0 && (year % 100 != 0 || year % 400 == 0); }

std::int32_t Days_In_Month(std::int32_t month, std::int32_t year) {
    constexpr std::array lengths{31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
    if (month < 1 || month > 12) checked::fail("month outside its range");
    return month == 2 && Is_Leap_Year(year) ? 29 : lengths[static_cast<std::size_t>(month - 1)];
}

void check_date(const Date& date) {
    if (date.year < first_year || date.year > last_year || date.month < 1 || date.month > 12 || date.day < 1 || date.day > 31) {
        checked::fail("date outside the calendar");
    }
}

TTIME Time_Of_UTC(const Date& date, Duration seconds) { return reading_of(date, seconds); }

TTIME time_of_utc_clock(const ClockTime& reading) {
    check_date(reading.date);
    return Time_Of_UTC(reading.date, time_of_day(reading));
}

TTIME Time_Of_Fixed(const Date& date, Duration seconds, std::int32_t zone) { return reading_of(date, seconds) - zone; }

TTIME Time_Of_Zone(const Date& date, Duration seconds, std::int32_t zone, bool first_occurrence) {
    const double reading = reading_of(date, seconds);
    const TTIME standard = reading - zone; // the time if there were no summer time
    const TTIME time = reading - Offset_At(standard, zone);
    const TSUMMERPERIOD period = Summer_Period(reading, zone);
    if (period.empty()) return time;

    const std::int32_t shift = Summer_Time_Shift();
    if (Greater_Equal(standard, period.Summer_Start) && Less(standard, period.Summer_Start + shift)) {
        throw TIME_ERROR("the hour that summer time skips");
    }
    const bool repeated = Greater_Equal(time, period.Summer_End) && Less(time, period.Summer_End + shift);
    return first_occurrence && repeated ? time - shift : time;
}

TTIME Time_Of_Local(const ClockTime& reading, std::int32_t zone, bool first_occurrence) {
    return Time_Of_Zone(reading.date, time_of_day(reading), zone, first_occurrence);
}

Duration time_of_day(const ClockTime& reading) {
    constexpr std::int32_t most = 90'000;
    const std::int32_t minutes = checked::add(checked::multiply(reading.hour, 3600), checked::multiply(reading.minute, 60));
    const std::int32_t seconds = checked::add(minutes, reading.second);
    if (seconds < 0 || seconds > most || reading.millisecond < 0 || reading.millisecond > most) {
        checked::fail("time of the day outside its range");
    }
    return chrono::seconds(seconds) + chrono::milliseconds(reading.millisecond);
}

DayTime Split_UTC(TTIME time) {
    constexpr TTIME first = midnight_utc(chrono::year(first_year) / 1 / 1);
    constexpr TTIME behind = midnight_utc(chrono::year(last_year + 1) / 1 / 1);
    if (!(time >= first)) return {{first_year, 1, 1}, {}};
    if (time >= behind) return {{last_year, 12, 31}, chrono::milliseconds(86'399'999)};

    const double whole = std::floor(time);
    const Duration fraction(checked::rounded<std::int64_t>((time - whole) * 1e9));
    const auto moment = epoch + chrono::seconds(static_cast<std::int64_t>(whole)) + fraction;
    const auto midnight = chrono::floor<chrono::days>(moment);
    const chrono::year_month_day date(midnight);
    return {
        {int{date.year()}, static_cast<std::int32_t>(unsigned{date.month()}), static_cast<std::int32_t>(unsigned{date.day()})},
        moment - midnight};
}

DayTime Split_Zone(TTIME time, std::int32_t zone) {
    try {
        return Split_UTC(To_Local(time, zone));
    } catch (const errors::RANGE_ERROR&) {
        return {{first_year, 1, 1}, {}};
    }
}

ClockTime Split_Local(TTIME time, std::int32_t zone) { return clock_time(Split_Zone(time, zone)); }

ClockTime clock_time(const DayTime& time) {
    const auto seconds = chrono::floor<chrono::seconds>(time.seconds);
    const auto shown = static_cast<std::int32_t>(seconds.count());
    const auto milliseconds = (time.seconds - seconds + chrono::microseconds(500)) / chrono::milliseconds(1);
    return {.date = time.date,
            .hour = shown / 3600 % 24,
            .minute = shown / 60 % 60,
            .second = shown % 60,
            .millisecond = std::min(static_cast<std::int32_t>(milliseconds), 999)};
}

std::int32_t Day_Of_Week(TTIME time, std::int32_t zone) { return Weekday_At(time, Offset_At(time, zone)); }

std::int32_t Weekday_At(TTIME time, std::int32_t offset) {
    const std::int64_t day = checked::truncated<std::int32_t>(std::floor((time + offset) / 86'400));
    // Day 0 is a Saturday.
    return static_cast<std::int32_t>(((day + 5) % 7 + 7) % 7);
}

} // namespace nrcalendar
