#include "process/texts/text_fields.h"

#include <gtest/gtest.h>

#include <limits>

using namespace strutils;

TEST(TextUtilities, Fields) {
    EXPECT_EQ(Unquote(U"  \"a b\" "), U"a b");
    EXPECT_EQ(Unquote(U" \" "), U"");
    EXPECT_EQ(Unquote(U" a\" "), U"a\"");
    EXPECT_EQ(Unquote(U"   "), U"");

    EXPECT_EQ(Index_Outside_Quotes(U"\"a;\"b;", U";"), 6u);
    EXPECT_EQ(Index_Outside_Quotes(U"\"a;b", U";"), 0u);
    EXPECT_EQ(Index_Outside_Quotes(U"a", U""), 0u);

    const std::string line = "á;\"b;c\"; d ";
    EXPECT_EQ(Count_Fields(line, ";"), 3);
    EXPECT_EQ(Count_Fields("", ";"), 1);
    const std::string fields[] = {"", "á", "b;c", "d", ""};
    for (int i = 0; i <= 4; ++i) EXPECT_EQ(Quoted_Field(line, ";", i), fields[i]);

    const struct {
        std::string_view text;
        std::int32_t number;
        std::u32string_view field;
    } cases[] = {{"a,b,č", 1, U"a"}, {"a,b,č", 2, U"b"}, {"a,b,č", 3, U"č"}, {"a,b,č", 4, U""},
                 {"a,b,č", 0, U""},  {"abc", 1, U""},    {",b", 1, U""},     {",b", 2, U"b"}};
    for (const auto& row : cases) EXPECT_EQ(Field(row.text, row.number, U','), row.field) << row.text << row.number;
}

TEST(TextUtilities, NumbersFromText) {
    EXPECT_EQ(Parse_Float(" 1 000,25"), 1000.25);
    EXPECT_EQ(Parse_Float(""), std::nullopt);

    constexpr std::int32_t bad = -7;
    const std::pair<std::string_view, std::int32_t> integers[] = {
        {" 42 ", 42}, {"+42", 42}, {"4x2", bad},        {"1 000", bad},
        {"1,5", bad}, {"", bad},   {"2147483648", bad}, {"-2147483648", std::numeric_limits<std::int32_t>::min()},
    };
    for (const auto& [text, value] : integers) EXPECT_EQ(Integer_Or_Default(text, bad), value) << text;

    const std::pair<std::string_view, std::optional<std::uint32_t>> naturals[] = {
        {" 4294967294", 4294967294u}, {"4294967295", {}}, {"-1", {}}, {"1 0", {}}, {"", {}}};
    for (const auto& [text, value] : naturals) EXPECT_EQ(Parse_Unsigned(text), value) << text;
}

TEST(TextUtilities, Images) {
    EXPECT_EQ(Decimal_Image_Padded(5, 2, '0'), "05");
    EXPECT_EQ(Decimal_Image_Padded(123, 2, '0'), "123");
    EXPECT_EQ(Decimal_Image_Padded(-5, 3, '0'), "0-5");

    const std::pair<std::int32_t, std::string_view> grouped[] = {
        {999, " 999"}, {-1234, "-1.234"}, {123456, " 123.456"}, {1234567, " 1.234.567"}};
    for (const auto& [value, image] : grouped) EXPECT_EQ(Group_Digits(value, U'.'), image);

    EXPECT_EQ(Object_Ref_Image({1234, 0, 3}), "$1234[0]^3");
    EXPECT_EQ(Object_Ref_Image({1234, 2, 0}), "$1234[2]");
    EXPECT_EQ(Object_Ref_Image({0x10000005, 0, 0}), "$01/5");
    EXPECT_EQ(Object_Ref_Image3(0, 2, 0), "");
}

TEST(TextUtilities, Hexadecimal) {
    EXPECT_EQ(Hex_Image(0), "0");
    EXPECT_EQ(Hex_Image(255, true, true), "0FFH");
    EXPECT_EQ(Hex_Image(26, true), "1A");
    EXPECT_EQ(Hex_Image(-1), "F");
    EXPECT_EQ(Hex_Image(-16), "F0");
    EXPECT_EQ(Hex_Image_Unsigned(4294967295u), "FFFFFFFF");
    EXPECT_EQ(Hex_Image_Padded(233, 4, '0'), "00E9");
    EXPECT_EQ(Hex_Image_Padded(74565, 2, '0'), "12345");
    EXPECT_EQ(Hex_Image_Padded(10, 4, '0', true), "000AH");

    const std::vector<std::uint8_t> bytes{0xC3, 0xA9};
    EXPECT_EQ(Buffer_To_Hex(bytes), "C3A9");
    EXPECT_EQ(Buffer_To_Hex(bytes, true), "C3 A9");
    EXPECT_EQ(HEXTOTBUFF("c3A9"), bytes);
    for (const std::string_view text : {"", "C3A", "C3G9", "C3 9"}) EXPECT_TRUE(HEXTOTBUFF(text).empty()) << text;
    EXPECT_THROW(Hex_Digit_Value('G'), strutils::E_INVALID_IMAGE);
}
