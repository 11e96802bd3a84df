#include "streams/sockets/own_addresses.h"

#include <gtest/gtest.h>

#include "tests/support/test_settings.h"

TEST(Commsockinfo, ConfiguredAddresses) {
    const std::string head(TestSettings::installation);
    // The first call decides for the whole process whether it uses the addresses from the settings. So the first case must have
    // some.
    struct Case {
        std::string settings;
        std::size_t count;
        std::string first, second;
    };
    for (const Case& c : {
             Case{"IPAddr1=\" 10.0.0.1 \"\nIPAddr2=\"10.1.0.1\"\n", 2, "10.0.0.1", "10.1.0.1"},
             Case{"IPAddr1=\"10.0.0.1\"\n", 1, "10.0.0.1", ""},
             Case{"IPAddr1=\"  \"\nIPAddr2=\"10.1.0.1\"\n", 1, "10.1.0.1", "10.1.0.1"},
             Case{"", 0, "", ""},
         }) {
        SCOPED_TRACE(c.settings);
        const TestSettings settings(head + c.settings);
        EXPECT_EQ(commsockinfo::Address_Count(), c.count);
        EXPECT_EQ(commsockinfo::Address_Image(1), c.first);
        EXPECT_EQ(commsockinfo::Address_Image(2), c.second);
        EXPECT_EQ(commsockinfo::Address_Image(3), "");
    }
}
