#include "base/float_math.h"

#include <gtest/gtest.h>

#include <cmath>

using float_math::Mod_Float;
using float_math::Rem_Float;

TEST(FloatMath, ModulusAndRemainder) {
    const struct {
        double a, b, modulus, remainder;
    } cases[] = {
        {7, 3, 1, 1},       {-7, 3, 2, -1},       {7, -3, -2, 1},       {-7, -3, -1, -1},
        {7.5, 2, 1.5, 1.5}, {-0.5, 1, 0.5, -0.5}, {0.5, -1, -0.5, 0.5}, {6, 3, 0, 0},
    };
    for (const auto& row : cases) {
        EXPECT_EQ(Mod_Float(row.a, row.b), row.modulus) << row.a << " " << row.b;
        EXPECT_EQ(Rem_Float(row.a, row.b), row.remainder) << row.a << " " << row.b;
    }
    EXPECT_TRUE(std::isnan(Mod_Float(1, 0)));
    EXPECT_TRUE(std::isnan(Rem_Float(-1, 0)));
}
