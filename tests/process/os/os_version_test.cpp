#include "process/os/os_version.h"

#include <gtest/gtest.h>

TEST(OsVersion, AnUnknownVersionIsOlderThanAll) {
    EXPECT_EQ(enumeration::image(os_version::Get_OS_Version()), "OS_UNKNOWN");
    EXPECT_EQ(enumeration::code(os_version::OS_KIND::OS_WIN10), 17);
    EXPECT_FALSE(os_version::Is_At_Least(0, 0));
    EXPECT_TRUE(os_version::Is_Older_Than_8_1());
}
