#include "base/enumeration.h"

#include <gtest/gtest.h>

#include "base/errors.h"

namespace unit {
ENUMERATION(TKIND, std::uint8_t, NAN_, BO, ST = 7, AL, QX = 0x20)
}
using unit::TKIND;

TEST(Enumeration, ImagesOfListedValues) {
    EXPECT_EQ(enumeration::image(TKIND::NAN_), "NAN");
    EXPECT_EQ(enumeration::image(TKIND::AL), "AL");
    EXPECT_EQ(enumeration::code(TKIND::QX), 32);
    EXPECT_EQ(enumeration::value<TKIND>("AL"), TKIND::AL);
    EXPECT_EQ(enumeration::value<TKIND>("al"), std::nullopt);
    EXPECT_EQ(enumeration::values<TKIND>().size(), 5u);
}

TEST(Enumeration, AVariableMayHoldANumberOutsideTheList) {
    const auto foreign = static_cast<TKIND>(200);
    EXPECT_FALSE(enumeration::is_listed(foreign));
    EXPECT_EQ(enumeration::code(foreign), 200);
    EXPECT_THROW(enumeration::image(foreign), errors::RANGE_ERROR);
    EXPECT_THROW(enumeration::image(static_cast<TKIND>(2)), errors::RANGE_ERROR);
}
