#include "values/nrcalendar/pictures.h"

#include <gtest/gtest.h>

#include <cmath>

using namespace nrcalendar;
using namespace std::chrono_literals;

namespace {

constexpr std::int32_t zone = 3600;

class Pictures : public ::testing::Test {
protected:
    Pictures() { Set_Local_Offsets(zone, 3600); }
    ~Pictures() override { Set_Local_Offsets(0, 0); }
};

} // namespace

TEST_F(Pictures, OfTimes) {
    const TTIME first = Time_Of_UTC({2026, 10, 25}, 30min);
    const TTIME monday = Time_Of_UTC({2007, 1, 8}, 8h + 5min + 6s + 7ms);
    const struct {
        TTIME time;
        const char* mask;
        const char* text;
    } cases[] = {
        {monday, "[rrrr-mm-dd hh:mi:ss.mss]", "[2007-01-08 09:05:06.007]"},
        {monday, "rrrr yyyy rr yy dd dd", "2007 2007 07 07 08 dd"},
        {monday, "tttt|ttt|tt|ww|HH", "{!Monday}|{!Mon}|{!Mo}|02|10"},
        {monday, "deň dd, mss ss mm", "deň 08, 007 06 01"},
        {monday + 0.9929, "ss.mss", "06.999"}, // is not rounded up to the next second
        {first, Mask_Min.data(), "25-10-2026 A2:30"},
        {first + 3600, "hh:mi hb", "B2:30 04"},
        {Time_Of_UTC({2026, 10, 25}, 22h + 30min), "HH", "25"},
        {std::nan(""), Mask_Ms.data(), "01-01-1901 00:00:00.000"},
        {1e300, "[rrrr-mm-dd hh:mi:ss.mss]", "[2099-12-31 23:59:59.999]"},
    };
    for (const auto& row : cases) EXPECT_EQ(Image(row.time, row.mask, zone), row.text) << row.mask;
    EXPECT_EQ(Image_With_Mask(first, "hh:mi", zone), "02:30");
    EXPECT_EQ(Image_With_Offset(first, 7200, "rrrr-mm-ddThh:mi:ss.mssZ hb HH tt"), "2026-10-25T02:30:00.000Z 03 HH tt");
}

TEST_F(Pictures, OfIntervals) {
    constexpr double day = 86'400;
    const struct {
        double interval;
        const char* mask;
        const char* text;
    } cases[] = {
        {3661.25, "ddd hh:mi:ss.mss", "000 01:01:01.250"},
        {-90.0, "hh:mi:ss", "-00:01:30"},
        // Masks that omit a unit that the interval needs.
        {75.5, "ss.mss", "01:15.500"},
        {3600.0, "ss.mss", "01:00:00.000"},
        {-5 * day, "ss.mss", "-05 00:00:00.000"},
        {150 * day + 1, "hh:mi:ss", "150 00:00:01"},
        {0.5, "mss", "500"},
        {-1.5, "mss", "-01.500"},
        // Fields that become longer than in the mask.
        {1500 * day, "ddd hh", "1500 00"},
        {12'345 * day, "ddd hh", "12345 00"},
        {150 * day, "dd hh", "150 00"},
        {36'000'000.0, "hhh:mi", "10000:00"},
        {5 * day, "hhhh:mi", "0120:00"},
        // The interval is rounded first, and then all fields are taken from the rounded one.
        {day - 0.0004, "ddd hh:mi:ss.mss", "001 00:00:00.000"},
        {3e9, "ddd hh:mi:ss.mss", "??? ??:??:??.???"},
        {std::nan(""), "hh:mi", "??:??"},
    };
    for (const auto& row : cases)
        EXPECT_EQ(Interval_Image(row.interval, row.mask), row.text) << row.interval << ' ' << row.mask;
    EXPECT_THROW(Interval_Image(360'000'000.0, "hhh:mi"), errors::RANGE_ERROR);
}
