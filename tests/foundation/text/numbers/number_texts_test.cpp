#include "foundation/text/numbers/number_texts.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <limits>

#include "base/errors.h"

using namespace com_lib;

namespace {

constexpr double infinity = std::numeric_limits<double>::infinity();

} // namespace

TEST(ComLib, FloatImage) {
    const struct {
        double value;
        int digits;
        std::string_view image;
    } cases[] = {
        {0.0, 0, "0"},
        {-0.0, 0, "0"},
        {1.5, 0, "1.5"},
        {-2.25, 0, "-2.25"},
        {100, 0, "100"},
        {0.01, 0, "0.01"},
        {0.001, 0, "1.0E-03"},
        {99999.5, 0, "99999.5"},
        {123456, 0, "1.23456E+05"},
        {1e-10, 0, "1.0E-010"},
        {1e120, 0, "1.0E+120"},
        {-1e300, 0, "-1.0E+300"},
        {1e-17, 0, "0"},
        {1234.5678, 10, "1234.5678"},
        {0.5, 10, "0.5"},
        {2.0 / 3, 10, "0.6666666667"},
        {54321.5, 3, "54321.5"},
        {0.5, 40, "?"},
        {1e6, 257, "?"},
        {infinity, 0, "?"},
        {std::nan(""), 0, "?"},
    };
    for (const auto& row : cases) EXPECT_EQ(Float_Image(row.value, row.digits, row.digits), row.image) << row.value;
    EXPECT_EQ(Float_Image_Local(1.5, 0, 0, true), "1.5");
}

TEST(ComLib, FixedImage) {
    const struct {
        double value;
        int decimals;
        bool plus;
        std::string_view image;
    } cases[] = {
        {3.14159, 2, false, "3.14"}, {3.14159, 2, true, "+3.14"}, {-1.5, 1, true, "-1.5"}, {-0.0, 1, true, "+0.0"},
        {2.96, 0, false, "3"},       {2.75, 0, false, "2"},       {1e30, 2, false, "?"},   {1, -1, false, "?"},
        {1, 256, false, "?"},        {infinity, 2, true, "?"},
    };
    for (const auto& row : cases) EXPECT_EQ(Fixed_Image(row.value, row.decimals, row.plus), row.image) << row.value;
}

TEST(ComLib, FloatImageInAColumn) {
    const struct {
        double value;
        int width;
        bool exponent;
        std::string_view image;
    } cases[] = {
        {0, 1, false, "0"},
        {1, 8, false, "1"},
        {3.14159, 8, false, "3.14159"},
        {-3.14159, 8, false, "-3.1416"},
        {0.00012345678, 8, false, "0.000123"},
        {123456789, 10, true, "1.2345E+08"},
        {0.00001234, 10, true, "1.234E-05"},
        {0.00005, 10, true, "5.0E-05"},
        {1e50, 200, false, "<E:FVal>"},
        {-1.5e200, 9, true, "-1.5E+200"},
        {123456789, 5, true, "1E+08"},
        {-123456789, 5, true, "<E:FVal>"},
        {123456789, 3, true, "<E:FVal>"},
        {1, std::numeric_limits<int>::min(), true, "<E:FVal>"},
        {infinity, 10, false, "<E:FVal>"},
    };
    for (const auto& row : cases) {
        EXPECT_EQ(Float_Image_Width(row.value, row.width), row.image) << row.value;
        EXPECT_EQ(Needs_Exponent(row.value, row.width), row.exponent) << row.value;
    }
}

TEST(ComLib, ReadsNumbers) {
    EXPECT_EQ(Integer_Value("  1 234 "), 1234);
    EXPECT_EQ(Integer_Value("+7"), 7);
    EXPECT_EQ(Integer_Value("-2147483648"), std::numeric_limits<std::int32_t>::min());
    for (const char* text : {"", " ", "12a", "+-5", "-", "2147483648", "1.0", "0x10", "1\t"}) {
        EXPECT_EQ(Integer_Value(text), std::nullopt) << text;
    }
    EXPECT_EQ(Float_Value("3,5"), 3.5);
    EXPECT_EQ(Float_Value(" 1 000,25 "), 1000.25);
    EXPECT_EQ(Float_Value("-1.5E+03"), -1500);
    EXPECT_EQ(Float_Value("42"), 42);
    for (const char* text : {"", "abc", ".5", "5.", "inf", "nan", "1e", "1e999", "1.2.3", "1,000.5"}) {
        EXPECT_EQ(Float_Value(text), std::nullopt) << text;
    }
}

TEST(ComLib, AlignsNumbersAtTheirSeparator) {
    EXPECT_EQ(Decimal_Widths(" 123.45 ", false), (Widths{3, 2}));
    EXPECT_EQ(Decimal_Widths("1.000,5", false), (Widths{5, 1}));
    EXPECT_EQ(Decimal_Widths("12", false), (Widths{2, 0}));
    EXPECT_EQ(Decimal_Widths("-1.5", true), (Widths{3, 2}));
    EXPECT_EQ(Max_Decimal_Widths("123.4", {2, 3}, false), (Widths{3, 3}));

    EXPECT_EQ(Align_Number("1.5", {3, 2}, false), "  1.5 ");
    EXPECT_EQ(Align_Number("12", {3, 2}, false), " 12   ");
    EXPECT_EQ(Align_Number("7.25", {1, 0}, false), "7.25  ");
    EXPECT_EQ(Align_Number("1", {1000, 0}, false), std::string(20, ' ') + "1");
    EXPECT_EQ(Align_Number(" 1", {1, std::numeric_limits<std::int32_t>::max()}, false), " 1");
}

TEST(ComLib, FixedFields) {
    std::string field = "[.....]";
    Put_Digits(42, std::span(field).subspan(1, 5));
    EXPECT_EQ(field, "[00042]");
    Put_Digits(123456, std::span(field).subspan(1, 3));
    EXPECT_EQ(field, "[45642]");

    const struct {
        std::string text, pattern, replacement, result;
    } cases[] = {
        {"abcd", "bc", "X", "aXd "},          {"abcd", "b", "XYZ", "aXYZ"},   {"abcd", "x", "yy", "abcd"},
        {"dd.mm dd", "dd", "07", "07.mm dd"}, {"a\xC3\xA9", "a", "bc", "bc"}, // counts characters, not bytes
    };
    for (auto [text, pattern, replacement, result] : cases) {
        Replace_First(text, pattern, replacement);
        EXPECT_EQ(text, result);
    }

    std::array<char, 5> buffer{};
    To_C_Buffer(buffer, "abcdefg");
    EXPECT_EQ(From_C_Buffer(buffer), "abcd");
    To_C_Buffer(buffer, "x");
    EXPECT_EQ(buffer, (std::array<char, 5>{'x'}));
    buffer.fill('y');
    EXPECT_EQ(From_C_Buffer(buffer), "yyyyy");
    To_C_Buffer({}, "x");
}
