#include "foundation/text/letters/case_map.h"

#include <gtest/gtest.h>

#include "foundation/text/letters/encodings.h"
#include "foundation/text/letters/utf8.h"

using namespace krvu::sfutf8;
using namespace krvu::sfutf8::utils;

TEST(CaseMap, PairsAreExactInverses) {
    int pairs = 0;
    for (char32_t capital = 0; capital < 0x110000; ++capital) {
        const char32_t small = To_Lower(capital);
        if (small == capital) continue;
        ++pairs;
        ASSERT_EQ(To_Upper(small), capital) << std::hex << static_cast<unsigned>(capital);
        ASSERT_EQ(To_Lower(small), small);
        ASSERT_EQ(To_Upper(capital), capital);
    }
    EXPECT_EQ(pairs, 763);
}

TEST(CaseMap, Letters) {
    const struct {
        char32_t capital, small;
    } pairs[] = {
        {'A', 'a'},       {0xC0, 0xE0},     {0xD8, 0xF8},     {0x100, 0x101},   {0x178, 0xFF},      {0x17D, 0x17E},
        {0x18E, 0x258},   {0x18F, 0x259},   {0x1C4, 0x1C6},   {0x220, 0x19E},   {0x386, 0x3AC},     {0x3A3, 0x3C3},
        {0x401, 0x451},   {0x42F, 0x44F},   {0x4C1, 0x4C2},   {0x531, 0x561},   {0x10C5, 0x10F5},   {0x1E00, 0x1E01},
        {0x1F59, 0x1F51}, {0x1FEC, 0x1FE5}, {0x24B6, 0x24D0}, {0xFF3A, 0xFF5A}, {0x10427, 0x1044F}, {0xE0041, 0xE0061},
    };
    for (const auto& pair : pairs) {
        EXPECT_EQ(To_Lower(pair.capital), pair.small) << std::hex << static_cast<unsigned>(pair.capital);
        EXPECT_EQ(To_Upper(pair.small), pair.capital) << std::hex << static_cast<unsigned>(pair.capital);
    }
    for (const char32_t alone : {0xB5, 0xD7, 0xDF, 0xF7, 0x130, 0x131, 0x17F, 0x1C5, 0x1DD, 0x3C2, 0x3D0, 0x1F5A, 0x1F80,
                                 0x1FB3, 0x1FBC, 0x2126, 0x212A, 0x2160, 0x2C00}) {
        EXPECT_EQ(To_Lower(alone), alone) << std::hex << static_cast<unsigned>(alone);
        EXPECT_EQ(To_Upper(alone), alone) << std::hex << static_cast<unsigned>(alone);
    }
}

TEST(CaseMap, Texts) {
    EXPECT_EQ(To_Upper("stra\xC3\x9F"
                       "e 1"),
              "STRA\xC3\x9F"
              "E 1");
    EXPECT_EQ(To_Lower("\xC8\xA0\xC8\xA0x"), "\xC6\x9E\xC6\x9Ex");
    EXPECT_TRUE(Equal_Ignore_Case("Abc\xC3\x89", "aBC\xC3\xA9"));
    EXPECT_FALSE(Equal_Ignore_Case("\xC3\x9F", "SS"));
    EXPECT_THROW(Equal_Ignore_Case("a", "b\xFF"), INVALID_UTFENCODING);
}

TEST(TextUtilities, ByteOrderMarkAndBuffers) {
    EXPECT_EQ(Skip_BOM("\xEF\xBB\xBF"
                       "A"),
              "A");
    EXPECT_EQ(Skip_BOM("\xEF\xBB\xBF"
                       "A")
                  .first(),
              4);
    EXPECT_EQ(Skip_BOM("\xEF\xBB"), "\xEF\xBB");
    EXPECT_EQ(Skip_BOM(""), "");
    EXPECT_EQ(From_C_Array(std::string_view("AB\0C", 4)), "AB");
    EXPECT_EQ(From_C_Array("AB"), "AB");
    EXPECT_EQ(From_C_Array(std::string_view("\xE9\0", 2)), "\xC3\xA9");
    EXPECT_EQ(Check_Valid(std::nullopt), std::nullopt);
    EXPECT_EQ(Check_Valid("\xC3\xA9"), "\xC3\xA9");
}
