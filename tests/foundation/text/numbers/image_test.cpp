#include "foundation/text/numbers/image.h"

#include <gtest/gtest.h>

TEST(Image, WithAndWithoutTheLeadingBlank) {
    EXPECT_EQ(number::image(0), " 0");
    EXPECT_EQ(number::image(-7), "-7");
    EXPECT_EQ(number::decimal(42u), "42");
    EXPECT_EQ(number::image(std::numeric_limits<std::int64_t>::min()), "-9223372036854775808");
    EXPECT_EQ(number::image(std::numeric_limits<std::uint64_t>::max()), " 18446744073709551615");
    EXPECT_EQ(number::decimal(std::numeric_limits<std::uint64_t>::max()), "18446744073709551615");
    EXPECT_EQ(number::image(std::uint8_t{255}), " 255");
    EXPECT_EQ(number::decimal(std::int8_t{-128}), "-128");
}

TEST(Image, PairOfNumbers) {
    EXPECT_EQ(int_pair_image::Image(12, 345), "[12:345]");
    EXPECT_EQ(int_pair_image::Image(-2147483647 - 1, 2147483647), "[-2147483648:2147483647]");
}
