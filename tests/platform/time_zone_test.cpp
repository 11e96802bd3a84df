#include "platform/time_zone.h"

#include <gtest/gtest.h>

#include "tests/support/time_zone_setting.h"

TEST(TimeZone, ComesFromTheSystemsZoneData) {
    const struct {
        const char* name;
        int offset;
        int summer_shift;
    } zones[] = {
        {"Europe/Bratislava", 3600, 3600},
        {"Europe/Dublin", 0, 3600}, // treats winter time as the special time
        {"Asia/Almaty", 18'000, 0}, // has changed its offset, but has no summer time
        {"UTC", 0, 0},
    };
    for (const auto& row : zones) {
        const TimeZoneSetting setting(row.name);
        const platform::TimeZone found = platform::time_zone();
        EXPECT_EQ(found.offset, row.offset) << row.name;
        EXPECT_EQ(found.summer_shift, row.summer_shift) << row.name;
    }
}
