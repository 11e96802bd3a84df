#include "platform/faults/code_places.h"

#include <gtest/gtest.h>

TEST(AddressImage, HasAtLeastEightDigits) {
    EXPECT_EQ(std::string_view(platform::AddressImage(0x4012ab)), " 0x004012AB");
    EXPECT_EQ(std::string_view(platform::AddressImage(0)), " 0x00000000");
    EXPECT_EQ(std::string_view(platform::AddressImage(~std::uintptr_t{0})), " 0xFFFFFFFFFFFFFFFF");
}

TEST(LinkAddress, MovesOnlyPlacesOfTheExecutable) {
    const platform::ImageBase base = platform::executable_base();
    EXPECT_EQ(platform::link_address(base.loaded + 0x100), base.preferred + 0x100);
    int on_the_stack = 0;
    const auto elsewhere = reinterpret_cast<std::uintptr_t>(&on_the_stack);
    EXPECT_EQ(platform::link_address(elsewhere), elsewhere);
}
