#include "foundation/text/numbers/float_images.h"

#include <gtest/gtest.h>

#include <limits>
#include <string>

namespace {

template <class Text>
std::string image(bool (*form)(double, std::int32_t, Text&), double value, std::int32_t decimals) {
    Text text;
    const bool made = form(value, decimals, text);
    EXPECT_EQ(made, std::string_view(text) != "?");
    return std::string(text);
}

} // namespace

TEST(FloatImages, HaveFourForms) {
    const struct {
        double value;
        std::int32_t decimals;
        std::string fixed, of_15_digits, exponent, engineering;
    } cases[] = {
        {0.0, 2, "0.00", "0.00", "0.00E+0", "0.00E+0"},
        {2.5, 0, "3", "3", "2.5E+0", "2.5E+0"},
        {-2.5, 0, "-3", "-3", "-2.5E+0", "-2.5E+0"},
        {-0.3, 0, "0", "0", "-3.0E-1", "-300.0E-3"},
        {3e9, 0, "3000000000.0", "3000000000", "3.0E+9", "3.0E+9"},
        {12345.678, 2, "12345.68", "12345.68", "1.23E+4", "12.35E+3"},
        {0.00123, 1, "0.0", "0.0", "1.2E-3", "1.2E-3"},
        {9.999, 2, "10.00", "10.00", "1.00E+1", "10.00E+0"},
        {999.999, 2, "1000.00", "1000.00", "1.00E+3", "1.00E+3"},
        {-1e16, 2, "?", "-10000000000000000.00", "-1.00E+16", "-10.00E+15"},
        {1.0 / 3, 20, "?", "0.33333333333333300000", "3.33333333333333314830E-1", "333.33333333333331482962E-3"},
        {1e100, 1, "?", "?", "1.0E+100", "10.0E+99"},
        {1.5, 32, "?", "1.5" + std::string(31, '0'), "?", "?"},
        {1.5, 256, "?", "?", "?", "?"},
        {std::numeric_limits<double>::infinity(), 1, "?", "?", "?", "?"},
        {std::numeric_limits<double>::quiet_NaN(), 0, "?", "?", "?", "?"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(image(strutils::Float_Image, c.value, c.decimals), c.fixed);
        EXPECT_EQ(image(strutils::Float_Image_15, c.value, c.decimals), c.of_15_digits);
        EXPECT_EQ(image(strutils::Float_Image_Exp, c.value, c.decimals), c.exponent);
        EXPECT_EQ(image(strutils::Float_Image_Eng, c.value, c.decimals), c.engineering);
    }
    EXPECT_EQ(strutils::Strip_Leading_Zeros("0040"), "40");
    EXPECT_EQ(strutils::Strip_Leading_Zeros("000"), "0");
}
