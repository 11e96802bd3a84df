// Compares local times with the time-zone data of the operating system.
#include "values/nrcalendar/parsing.h"
#include "values/nrcalendar/pictures.h"

#include <gtest/gtest.h>

#include <ctime>
#include <random>
#include <string>

#include "tests/support/time_zone_setting.h"

using namespace nrcalendar;

namespace {

std::int64_t day_length(std::tm fields) {
    fields.tm_hour = fields.tm_min = fields.tm_sec = 0;
    fields.tm_isdst = -1;
    std::tm next = fields;
    ++next.tm_mday;
    const std::time_t start = std::mktime(&fields);
    return std::mktime(&next) - start;
}

void compare(std::int64_t milliseconds) {
    const TTIME time = static_cast<double>(milliseconds) / 1000;
    const std::time_t seconds = milliseconds / 1000 + static_cast<std::time_t>(seconds_from_1970);
    std::tm expected{};
    localtime_r(&seconds, &expected);

    const std::int32_t zone = Local_Offset();
    const ClockTime found = Split_Local(time, zone);
    ASSERT_EQ(Offset_At(time, zone), expected.tm_gmtoff) << time;
    ASSERT_EQ(found, (ClockTime{.date = {expected.tm_year + 1900, expected.tm_mon + 1, expected.tm_mday},
                                .hour = expected.tm_hour,
                                .minute = expected.tm_min,
                                .second = expected.tm_sec,
                                .millisecond = static_cast<std::int32_t>(milliseconds % 1000)}))
        << time;
    ASSERT_EQ(Day_Of_Week(time, zone), (expected.tm_wday + 6) % 7) << time;
    if (zone == 3600) { // the calendar knows the days of the changes only in this zone
        ASSERT_EQ(Day_Length(time, zone), day_length(expected)) << time;
    }

    ASSERT_TRUE(Equal(Time_Of_Local(found, zone, expected.tm_isdst > 0), time)) << time;

    const std::string text = Image(time, Mask_Ms, zone);
    ASSERT_TRUE(Equal(Value(text, Mask_Ms, zone), time)) << text;
}

void compare_zone(const char* name, std::int32_t offset) {
    const TimeZoneSetting setting(name);
    InitLocalTimeOffset();
    ASSERT_EQ(Local_Offset(), offset);
    ASSERT_EQ(Summer_Time_Shift(), 3600);

    const auto at = [](const Date& date) { return static_cast<std::int64_t>(Time_Of_UTC(date)) * 1000; };
    std::mt19937_64 random(1);
    std::uniform_int_distribution<std::int64_t> instant(at({1996, 1, 1}), at({2051, 1, 1}) - 1);
    for (int i = 0; i < 20'000; ++i) compare(instant(random));

    for (const Date& day : {Date{2026, 3, 28}, Date{2026, 10, 24}}) {
        const std::int64_t start = at(day) + 20 * 3'600'000;
        for (std::int64_t minute = 0; minute < 30 * 60; ++minute) compare(start + minute * 60'000 + minute % 1000);
    }
    Set_Local_Offsets(0, 0);
}

} // namespace

TEST(LocalTime, AgreesWithTheZoneData) { compare_zone("Europe/Bratislava", 3600); }

TEST(LocalTime, AgreesWhereTheZoneIsNotTheShift) { compare_zone("Europe/Helsinki", 7200); }
