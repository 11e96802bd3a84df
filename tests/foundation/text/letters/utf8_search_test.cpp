#include "foundation/text/letters/utf8_search.h"

#include <gtest/gtest.h>

using namespace krvu::sfutf8;
using enum Direction;

TEST(Utf8Search, Index) {
    EXPECT_EQ(Index("aba", "a"), 1);
    EXPECT_EQ(Index("aba", "a", Backward), 3);
    EXPECT_EQ(Index(Text("aba", 5), "a", Backward), 7);
    EXPECT_EQ(Index(Text("aba", 5), "c"), 0);
    EXPECT_EQ(Index("ab", "abc", Backward), 0);
    EXPECT_EQ(Index("", "a"), 0);
    EXPECT_TRUE(Contains("\xFF\xC3\xA9", "\xC3"));
    EXPECT_THROW(Contains("", ""), errors::PATTERN_ERROR);
}

TEST(Utf8Search, Replace) {
    const struct {
        std::string_view text, pattern, replacement;
        bool all;
        std::string_view result;
    } cases[] = {
        {"aaa", "aa", "b", true, "ba"},    {"AXBX", "X", "", false, "ABX"}, {"AXBX", "X", "", true, "AB"},
        {"a.a", "a", "aa", true, "aa.aa"}, {"abc", "x", "y", true, "abc"},  {"", "x", "y", true, ""},
    };
    for (const auto& row : cases) EXPECT_EQ(Replace(row.text, row.pattern, row.replacement, row.all), row.result);
    EXPECT_THROW(Replace("a", "", "b", true), errors::PATTERN_ERROR);
}

TEST(Utf8Search, TrimTakesBlanksOnly) {
    EXPECT_EQ(Trim(" \tA "), "\tA");
    EXPECT_EQ(Trim("  a  ", Trim_End::Left), "a  ");
    EXPECT_EQ(Trim("  a  ", Trim_End::Right), "  a");
    for (const Trim_End end : {Trim_End::Left, Trim_End::Right, Trim_End::Both}) EXPECT_EQ(Trim("   ", end), "");
}

TEST(FileEncodings, AreTold) {
    EXPECT_EQ(Has_UTF8_BOM("\xEF\xBB\xBF"), 3u);
    EXPECT_EQ(Has_UTF8_BOM("\xEF\xBB"), 0u);
    EXPECT_EQ(Has_UTF16LE_BOM("\xFF\xFE"
                              "A"),
              2u);
    EXPECT_EQ(Has_UTF16BE_BOM("\xFE\xFF"), 2u);
    EXPECT_EQ(Has_UTF16BE_BOM("\xFF\xFE"), 0u);

    using std::literals::string_view_literals::operator""sv;
    const struct {
        std::string_view little, big;
        bool valid;
    } cases[] = {
        {"\x00\xD8\x00\xDC"sv, "\xD8\x00\xDC\x00"sv, true},  // a surrogate pair
        {"\x00\xDC"sv, "\xDC\x00"sv, false},                 // a low surrogate alone
        {"\x00\xD8\x41\x00"sv, "\xD8\x00\x00\x41"sv, false}, // a high surrogate without a low one
        {"A\0\x00\xD8"sv, "\0A\xD8\x00"sv, false},           // a high surrogate at the end
        {"A\0B"sv, "\0A\0"sv, false},                        // half a UTF-16 unit
        {""sv, ""sv, true},
    };
    for (const auto& row : cases) {
        EXPECT_EQ(Is_Valid_UTF16LE(row.little), row.valid);
        EXPECT_EQ(Is_Valid_UTF16BE(row.big), row.valid);
    }
}
