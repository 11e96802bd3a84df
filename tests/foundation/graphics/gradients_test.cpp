#include "foundation/graphics/gradients.h"

#include <gtest/gtest.h>

#include "base/errors.h"

using types::From_Gradient;
using types::Gradient;
using types::TGRADIENT;
using types::To_Gradient;

TEST(Types, GradientsAndTheirDirections) {
    EXPECT_EQ(To_Gradient(2, true), TGRADIENT::GRADIENTVERTICALREVERSE);
    EXPECT_EQ(To_Gradient(3, false), TGRADIENT::GRADIENTHORIZONTALREVERSE);
    EXPECT_EQ(To_Gradient(3, true), TGRADIENT::GRADIENTHORIZONTAL);
    EXPECT_EQ(From_Gradient(TGRADIENT::NOGRADIENT), (Gradient{4, false}));
    for (const TGRADIENT kind : enumeration::values<TGRADIENT>()) {
        if (kind == TGRADIENT::NOGRADIENT) continue;
        const auto [direction, reverse] = From_Gradient(kind);
        EXPECT_EQ(To_Gradient(direction, reverse), kind);
    }
    EXPECT_THROW(To_Gradient(5, true), errors::RANGE_ERROR);
    EXPECT_THROW(To_Gradient(-2, false), errors::RANGE_ERROR);
}
