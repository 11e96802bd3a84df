#include "values/nrcalendar/calendar.h"

#include <gtest/gtest.h>

#include <cmath>

using namespace nrcalendar;
using namespace std::chrono_literals;

namespace {

constexpr std::int32_t calendar_zone = 3600;

class Calendar : public ::testing::Test {
protected:
    Calendar() { Set_Local_Offsets(calendar_zone, 3600); }
    ~Calendar() override { Set_Local_Offsets(0, 0); }
};

TTIME utc(const Date& date, Duration seconds) { return Time_Of_UTC(date, seconds); }

} // namespace

TEST_F(Calendar, SummerTimeBeginsAndEndsAtOneOClockUTC) {
    const Date spring{2026, 3, 29};
    const Date autumn{2026, 10, 25};
    EXPECT_EQ(Offset_At(utc(spring, 1h - 1ms), calendar_zone), 3600);
    EXPECT_EQ(Offset_At(utc(spring, 1h), calendar_zone), 7200);
    EXPECT_EQ(Offset_At(utc(autumn, 1h - 1ms), calendar_zone), 7200);
    EXPECT_EQ(Offset_At(utc(autumn, 1h), calendar_zone), 3600);

    const TSUMMERPERIOD first_in_table = Year_Period(1980);
    EXPECT_EQ(first_in_table.Year_Start, 252'457'200);
    EXPECT_EQ(first_in_table.Summer_Start, 260'154'000);
    EXPECT_EQ(first_in_table.Summer_End, 278'298'000);

    // Years inside and outside the table, and years outside the calendar.
    for (const int year : {1901, 1975, 1980, 2050, 2051, 2099}) {
        EXPECT_EQ(Offset_At(utc({year, 7, 1}, 0h), calendar_zone), 7200) << year;
        EXPECT_EQ(Offset_At(utc({year, 12, 31}, 22h), calendar_zone), 3600) << year;
    }
    EXPECT_TRUE(Summer_Period(utc({2100, 7, 1}, 0h), calendar_zone).empty());
    EXPECT_TRUE(Summer_Period(0.0, calendar_zone).empty());

    Set_Local_Offsets(calendar_zone, 0);
    EXPECT_EQ(Offset_At(utc({2026, 7, 1}, 0h), calendar_zone), calendar_zone);
}

TEST_F(Calendar, ReadingsOfTheSkippedAndTheRepeatedHour) {
    const auto at = [](const Date& date, std::int32_t hour, std::int32_t minute, bool first = false) {
        return Time_Of_Local({.date = date, .hour = hour, .minute = minute}, calendar_zone, first);
    };
    const Date spring{2026, 3, 29};
    const Date autumn{2026, 10, 25};
    EXPECT_EQ(at(spring, 1, 59), utc(spring, 59min));
    EXPECT_THROW(at(spring, 2, 0), TIME_ERROR);
    EXPECT_THROW(at(spring, 2, 59), TIME_ERROR);
    EXPECT_EQ(at(spring, 3, 0), utc(spring, 1h));
    EXPECT_EQ(at(autumn, 2, 30), utc(autumn, 90min));
    EXPECT_EQ(at(autumn, 2, 30, true), utc(autumn, 30min));
    EXPECT_EQ(at(autumn, 3, 0, true), utc(autumn, 2h));
    EXPECT_EQ(From_Local(To_Local(utc(autumn, 2h), calendar_zone), calendar_zone), utc(autumn, 2h));
}

TEST_F(Calendar, RefusesWhatIsNoDate) {
    EXPECT_THROW(utc({2026, 2, 29}, 0s), TIME_ERROR);
    EXPECT_EQ(utc({2024, 2, 29}, 0s), utc({2024, 3, 0}, 0s));
    EXPECT_THROW(utc({2026, 13, 1}, 0s), errors::RANGE_ERROR);
    EXPECT_THROW(utc({2026, 1, 1}, 25h + 1ns), errors::RANGE_ERROR);
    EXPECT_THROW(Time_Of_Local({.hour = 600'000}, calendar_zone), errors::RANGE_ERROR);
    EXPECT_THROW(Time_Of_Local({.second = -1, .millisecond = 2000}, calendar_zone), errors::RANGE_ERROR);
    EXPECT_FALSE(Is_Leap_Year(0));
    EXPECT_TRUE(Is_Leap_Year(2000));
    EXPECT_FALSE(Is_Leap_Year(2100));
}

TEST_F(Calendar, SplittingNeverFails) {
    const DayTime first{{1901, 1, 1}, 0s};
    const DayTime last{{2099, 12, 31}, 24h - 1ms};
    EXPECT_EQ(Split_UTC(-2'240'524'800.0), first);
    EXPECT_EQ(Split_UTC(4'039'372'800.0), last);
    for (const double time : {-2'240'524'800.5, -1e300, std::nan("")}) EXPECT_EQ(Split_UTC(time), first) << time;
    EXPECT_EQ(Split_Zone(-2'240'530'000.0, calendar_zone), first);
    EXPECT_EQ(Split_Zone(1e300, calendar_zone), last);
    EXPECT_EQ(Split_UTC(-0.25), (DayTime{{1971, 12, 31}, 24h - 250ms}));
    EXPECT_EQ(Split_UTC(-1e-20), (DayTime{{1972, 1, 1}, 0s}));
    EXPECT_EQ(Split_Local(10.9996, 0), (ClockTime{.second = 10, .millisecond = 999}));
    EXPECT_EQ(Day_Of_Week(0.0, 0), 5);
    EXPECT_EQ(Day_Of_Week(-43'200.0, 0), 4);
}
