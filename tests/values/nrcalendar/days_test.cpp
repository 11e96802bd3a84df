#include "values/nrcalendar/days.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

using namespace nrcalendar;
using namespace std::chrono_literals;

namespace {

constexpr std::int32_t days_zone = 3600;
constexpr Date spring{2026, 3, 29};
constexpr Date autumn{2026, 10, 25};

class Days : public ::testing::Test {
protected:
    Days() { Set_Local_Offsets(days_zone, 3600); }
    ~Days() override { Set_Local_Offsets(0, 0); }
};

TTIME local(const Date& date, Duration seconds, bool first = false) { return Time_Of_Zone(date, seconds, days_zone, first); }

} // namespace

TEST_F(Days, HoursAreNumberedAsTheyPass) {
    const struct {
        TTIME time;
        int number;
        int hours;
        RepeatedHourMark mark;
    } cases[] = {
        {local(spring, 30min), 1, 23, RepeatedHourMark::None},
        {local(spring, 90min), 2, 23, RepeatedHourMark::None},
        {local(spring, 210min), 3, 23, RepeatedHourMark::None},
        {local(spring, 24h - 1ms), 23, 23, RepeatedHourMark::None},
        {local(autumn, 0h), 1, 25, RepeatedHourMark::None},
        {local(autumn, 150min, true), 3, 25, RepeatedHourMark::First},
        {local(autumn, 150min), 4, 25, RepeatedHourMark::Second},
        {local(autumn, 210min), 5, 25, RepeatedHourMark::None},
        {local(autumn, 24h - 1ms), 25, 25, RepeatedHourMark::None},
        {local({2026, 10, 26}, 0h), 1, 24, RepeatedHourMark::None},
        {std::nan(""), 1, 24, RepeatedHourMark::None},
        {-2'240'530'000.0, 1, 24, RepeatedHourMark::None}, // in the year 1900
    };
    for (const auto& row : cases) {
        EXPECT_EQ(Hour_Number(row.time, days_zone), row.number) << row.time;
        EXPECT_EQ(Hours_In_Day(row.time, days_zone), row.hours) << row.time;
        EXPECT_EQ(Repeated_Hour_Mark(row.time, days_zone), row.mark) << row.time;
    }
    EXPECT_EQ(Hours_Of_Date({2026, 10, 24}, 1, days_zone), 25);
    EXPECT_TRUE(Is_Repeated_Local_Hour(autumn, 2, days_zone));
    EXPECT_FALSE(Is_Repeated_Local_Hour(autumn, 3, days_zone));
    EXPECT_FALSE(Is_Repeated_Local_Hour({2026, 13, 25}, 2, days_zone));

    // Without summer time no hour is skipped or repeated.
    Set_Local_Offsets(days_zone, 0);
    for (const Date& date : {spring, autumn}) {
        EXPECT_EQ(Hour_Number(local(date, 23h), days_zone), 24);
        EXPECT_EQ(Hours_In_Day(local(date, 23h), days_zone), 24);
    }
}

TEST_F(Days, BoundariesOfPeriods) {
    const Date day{2026, 1, 5};
    const TTIME between = Time_Of_UTC(day, 10h + 7min + 30s);
    const TTIME on = Time_Of_UTC(day, 10h + 15min);
    const struct {
        TTIME time;
        Alignment mode;
        Duration expected;
    } cases[] = {
        {between, Alignment::After, 10h + 15min},
        {between, Alignment::AtOrAfter, 10h + 15min},
        {between, Alignment::Before, 10h},
        {between, Alignment::AtOrBefore, 10h},
        {on, Alignment::After, 10h + 30min},
        {on, Alignment::AtOrAfter, 10h + 15min},
        {on, Alignment::Before, 10h},
        {on, Alignment::AtOrBefore, 10h + 15min},
    };
    for (const auto& row : cases) {
        EXPECT_EQ(Align_To_Period(row.time, 900, 0, row.mode, days_zone), Time_Of_UTC(day, row.expected))
            << static_cast<int>(row.mode);
    }
    EXPECT_EQ(Next_Boundary(900, 60, on, 0), Time_Of_UTC(day, 10h + 16min));
    EXPECT_THROW(Align_To_Period(on, 0, 0, Alignment::After, days_zone), TIME_ERROR);
    EXPECT_TRUE(Is_Period_Boundary(on, 900, days_zone));
    EXPECT_FALSE(Is_Period_Boundary(on, 3600, days_zone));
    EXPECT_TRUE(Is_Period_Boundary(Time_Of_UTC({2050, 7, 1}, 22h), 86'400, days_zone));

    // A day begins at local midnight, also on the days on which summer time begins and ends.
    for (const Date& date : {spring, autumn}) {
        const Date next{date.year, date.month, date.day + 1};
        EXPECT_EQ(Next_Boundary(86'400, 0, local(date, 0h), days_zone), local(next, 0h));
        EXPECT_EQ(Align_To_Period(local(date, 23h), 86'400, 0, Alignment::AtOrBefore, days_zone), local(date, 0h));
    }
}

TEST_F(Days, DaysAndWeeks) {
    EXPECT_EQ(Local_Midnight(-1.0, 0), -86'400.0);
    EXPECT_EQ(Local_Midnight(local(autumn, 23h), days_zone), local(autumn, 0h));
    EXPECT_EQ(Local_Day_Number(local({1972, 1, 2}, 0h), days_zone), 1);
    EXPECT_EQ(Local_Day_Start(Local_Day_Number(local(spring, 12h), days_zone), days_zone), local(spring, 0h));
    EXPECT_EQ(Week_Start(local(spring, 12h), days_zone), local({2026, 3, 23}, 0h));
    EXPECT_EQ(Week_Start(local({2026, 4, 1}, 12h), days_zone), local({2026, 3, 30}, 0h));
    EXPECT_EQ(Week_Start(local({2026, 10, 25}, 12h), days_zone), local({2026, 10, 19}, 0h));
    EXPECT_EQ(Week_Number(local({2026, 1, 4}, 12h), days_zone), 1);
    EXPECT_EQ(Week_Number(local({2026, 1, 5}, 0h), days_zone), 2);
    EXPECT_EQ(Week_Number(local({2028, 12, 31}, 12h), days_zone), 53);
    EXPECT_EQ(Local_Mod(local(spring, 3h), 86'400, days_zone), 10'800);
    EXPECT_EQ(Local_Diff(local(spring, 3h), local(spring, 1h), days_zone), 7200);
}

TEST_F(Days, CalendarAmountsKeepTheWallClock) {
    const TTIME before = local({2026, 3, 28}, 12h);
    EXPECT_EQ(Add_Calendar(before, {.days = 1}, days_zone), before + 23 * 3600);
    EXPECT_EQ(Add_Calendar(before, {.seconds = 3600}, days_zone), before + 3600);
    EXPECT_EQ(Add_Calendar(before, {.seconds = 86'400}, days_zone), before + 23 * 3600);
    EXPECT_EQ(Add_Calendar(local({2026, 1, 31}, 1h), {.months = 1}, days_zone), local({2026, 2, 28}, 1h));
    EXPECT_EQ(Add_Calendar(local({2026, 1, 31}, 1h), {.years = 1, .months = -14, .days = 1}, days_zone),
              local({2025, 12, 1}, 1h));
    EXPECT_THROW(Add_Calendar(before, {.years = 100}, days_zone), errors::RANGE_ERROR);
    constexpr std::int32_t lowest = std::numeric_limits<std::int32_t>::min();
    EXPECT_THROW(Add_Calendar(before, {.years = lowest, .months = -2026 * 12 - 3}, days_zone), errors::RANGE_ERROR);
}
