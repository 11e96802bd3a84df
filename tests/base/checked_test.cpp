#include "base/checked.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdint>
#include <limits>

using errors::RANGE_ERROR;

TEST(Checked, RefusesWhatWouldLoseItsValue) {
    EXPECT_EQ(checked::to<std::uint8_t>(255), 255);
    EXPECT_THROW(checked::to<std::uint8_t>(256), RANGE_ERROR);
    EXPECT_THROW(checked::to<std::uint64_t>(-1), RANGE_ERROR);
    EXPECT_THROW(checked::add(std::numeric_limits<std::int32_t>::max(), 1), RANGE_ERROR);
    EXPECT_THROW(checked::subtract(0u, 1u), RANGE_ERROR);
    EXPECT_THROW(checked::multiply(std::int64_t{1} << 40, std::int64_t{1} << 40), RANGE_ERROR);
    EXPECT_EQ(checked::multiply(-3, 4), -12);
}

TEST(Checked, RealsAtTheEdgeOfAnInteger) {
    constexpr auto most = std::numeric_limits<std::int64_t>::max();
    EXPECT_THROW(checked::truncated<std::int64_t>(static_cast<double>(most)), RANGE_ERROR); // 2^63
    EXPECT_EQ(checked::truncated<std::int64_t>(-9223372036854775808.0), std::numeric_limits<std::int64_t>::min());
    EXPECT_EQ(checked::truncated<std::int32_t>(2147483647.9), 2147483647);
    EXPECT_THROW(checked::rounded<std::int32_t>(2147483647.5), RANGE_ERROR);
    EXPECT_EQ(checked::truncated<std::uint8_t>(-0.9), 0);
    EXPECT_EQ(checked::rounded<std::int32_t>(-2.5), -3);
    EXPECT_THROW(checked::truncated<std::int32_t>(std::nan("")), RANGE_ERROR);
    EXPECT_THROW(checked::rounded<std::uint64_t>(std::numeric_limits<double>::infinity()), RANGE_ERROR);
}
