#include "platform/power_source.h"

#include <gtest/gtest.h>

#include "tests/support/temporary_directory.h"

TEST(PowerSource, IsTheMainsWhileOneSupplyIsOnLine) {
    using enum platform::PowerSource;
    const TemporaryDirectory supplies;
    const auto add = [&](const std::string& name, const std::string& type, const std::string& online) {
        std::filesystem::create_directory(supplies / name);
        supplies.file(name + "/type", type + "\n");
        supplies.file(name + "/online", online + "\n");
    };
    add("usb", "USB", "1");
    EXPECT_EQ(platform::power_source(supplies.path()), unknown);
    add("AC0", "Mains", "0");
    EXPECT_EQ(platform::power_source(supplies.path()), battery);
    add("AC1", "Mains", "1");
    EXPECT_EQ(platform::power_source(supplies.path()), mains);
    EXPECT_EQ(platform::power_source(supplies / "none"), unknown);
}
