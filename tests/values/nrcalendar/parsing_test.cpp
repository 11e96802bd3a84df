#include "values/nrcalendar/parsing.h"

#include <gtest/gtest.h>

using namespace nrcalendar;
using namespace std::chrono_literals;

namespace {

constexpr std::int32_t parsing_zone = 3600;

class Parsing : public ::testing::Test {
protected:
    Parsing() { Set_Local_Offsets(parsing_zone, 3600); }
    ~Parsing() override { Set_Local_Offsets(0, 0); }
};

TTIME zone_time(const Date& date, Duration seconds = {}) { return Time_Of_Zone(date, seconds, parsing_zone); }

} // namespace

TEST_F(Parsing, ByAPicture) {
    const TTIME switched = Time_Of_UTC({2026, 10, 25}, 1h);
    const struct {
        const char* text;
        const char* mask;
        TTIME time;
    } cases[] = {
        {"2026_10_25_02", "rrrr_mm_dd_hh", switched},
        {"25.10.2026 A2:30", "dd.mm.rrrr hh:mi", switched - 1800},
        {"25.10.2026 B2:30", "dd.mm.rrrr hh:mi", switched + 1800},
        {"5.3.26", "dd.mm.rr", zone_time({2026, 3, 5})},
        {"2026 |  7", "rrrr | mm", zone_time({2026, 7, 1})},
        {"2026-10-24 24:00", "rrrr-mm-dd hh:mi", zone_time({2026, 10, 25})},
        {"ň2026-02", "xrrrr-mm-dd", zone_time({2026, 2, 1})},
        {"07:05", "mi:hh", zone_time({1972, 1, 1}, 5h + 7min)},
    };
    for (const auto& row : cases) EXPECT_EQ(Value(row.text, row.mask, parsing_zone), row.time) << row.text;

    const struct {
        const char* text;
        const char* mask;
    } faults[] = {
        {"2026", ""},
        {"2026 26", "rrrr rr"},
        {"1 1", "dd dd"},
        {"25.10.2026 A3:30", "dd.mm.rrrr hh:mi"},
        {"24.10.2026 A2:30", "dd.mm.rrrr hh:mi"},
        {"25.10.2026 AB2:30", "dd.mm.rrrr hh:mi"},
        {"29.3.2026 2:30", "dd.mm.rrrr hh:mi"},
        {"29.2.2026", "dd.mm.rrrr"},
    };
    for (const auto& row : faults) EXPECT_THROW(Value(row.text, row.mask, parsing_zone), TIME_ERROR) << row.text;
    EXPECT_THROW(Value("x.10.2026", "dd.mm.rrrr", parsing_zone), errors::RANGE_ERROR);
    EXPECT_THROW(Value("1.13.2026", "dd.mm.rrrr", parsing_zone), errors::RANGE_ERROR);
}

TEST_F(Parsing, ByFixedPlaces) {
    EXPECT_EQ(Value_Fixed("20261025A2", "rrrrmmddhh", false, parsing_zone), Time_Of_UTC({2026, 10, 25}, 0h));
    EXPECT_EQ(Value_Fixed("07.123", "mi.mss", true, parsing_zone), zone_time({1972, 1, 1}, 7min + 123ms));
    EXPECT_THROW(Value_Fixed("07.123", "mi.mss", false, parsing_zone), errors::RANGE_ERROR);
    EXPECT_THROW(Value_Fixed("2026-13-01", "rrrr-mm-dd", false, parsing_zone), errors::RANGE_ERROR);
    EXPECT_THROW(Value_Fixed("2026-1", "rrrr-mm", true, parsing_zone), TIME_ERROR);
    EXPECT_EQ(Value_At_Offset("1.7.2026 2:00", "dd.mm.rrrr hh:mi", 7200), Time_Of_UTC({2026, 7, 1}, 0h));
    EXPECT_EQ(Value_Fixed_At_Offset("26-07-01", "yy-mm-dd", 0), Time_Of_UTC({2026, 7, 1}, 0h));
}

TEST_F(Parsing, AsPeopleWrite) {
    EXPECT_EQ(Normalize_Blanks("10 : 20  x - 3"), "10:20 x-3");
    EXPECT_EQ(Value_Time_Date("10:20:30 24-12-97", true, parsing_zone), zone_time({2097, 12, 24}, 10h + 20min + 30s));
    EXPECT_EQ(Value_Time_Date("10 : 20:30  24 - 12 - 98", true, parsing_zone), zone_time({1998, 12, 24}, 10h + 20min + 30s));
    EXPECT_EQ(Value_Time_Date("10:20:30", false, parsing_zone), zone_time({1972, 1, 1}, 10h + 20min + 30s));
    EXPECT_THROW(Value_Time_Date("10:20:30 24-12-97", false, parsing_zone), errors::RANGE_ERROR);
    EXPECT_THROW(Value_Time_Date("10:20:30 24-xx-97", true, parsing_zone), TIME_ERROR);
    EXPECT_EQ(Value_Date_Time("24-12-2026 10:20:30.5", parsing_zone), zone_time({2026, 12, 24}, 10h + 20min + 30s + 5ms));
    EXPECT_THROW(Value_Date_Time("24-12-2026", parsing_zone), TIME_ERROR);
}

TEST_F(Parsing, Intervals) {
    EXPECT_EQ(Interval_Value("12 3:04:05.006", "ddd hh:mi:ss.mss"), 12 * 86'400 + 11'045.006);
    EXPECT_EQ(Interval_Value("100:30", "hhh:mi"), 361'800.0);
    EXPECT_THROW(Interval_Value("1 1", "d dd"), TIME_ERROR);
    EXPECT_EQ(Interval_Value_Decimal("1  2 : 03 : 4.25"), 93'784.25);
    EXPECT_THROW(Interval_Value_Decimal("1 2:03"), errors::RANGE_ERROR);
    EXPECT_EQ(Interval_Value_Ms("1 2:03:4.25"), 93'784.025);
    EXPECT_THROW(Interval_Value_Ms("1 2:03:4"), TIME_ERROR);
}
