#include "foundation/text/letters/utf16.h"

#include <gtest/gtest.h>

#include <vector>

using namespace krvu::sfutf16;

namespace {

std::vector<std::int64_t> reported_places;

// Reports an invalid text. As the real report does, this converts the text again.
void report(std::u16string_view text, std::int64_t position) {
    reported_places.push_back(position);
    To_UTF8(text);
}

struct Utf16 : testing::Test {
    void SetUp() override {
        reported_places.clear();
        krvu::sfutf16::set_error_hook(report);
    }
    void TearDown() override { krvu::sfutf16::set_error_hook(nullptr); }
};

} // namespace

TEST_F(Utf16, ThereAndBack) {
    const struct {
        std::string_view utf8;
        std::u16string_view units;
    } cases[] = {
        {"", u""},
        {"a\xC3\xA9\xE2\x82\xAC\xF0\x9F\x98\x80", u"a\u00E9\u20AC\xD83D\xDE00"},
        {"more than eight, \xC3\xA9, and again more than eight", u"more than eight, \u00E9, and again more than eight"},
        {"\xED\xB8\x80", u"\xDE00"}, // a single low surrogate is accepted without a report
    };
    for (const auto& row : cases) {
        EXPECT_EQ(From_UTF8(row.utf8), row.units);
        EXPECT_EQ(To_UTF8(row.units), row.utf8);
        EXPECT_EQ(UTF8_Length(row.units), row.utf8.size());
    }
    EXPECT_EQ(From_UTF8("\xF4\x90\x80\x80"), u"\xD800\xDC00");
    EXPECT_EQ(To_UTF8_Until_NUL(std::u16string_view(u"A\0B", 3)), "A");
    EXPECT_EQ(To_UTF8_Until_NUL(u"AB"), "AB");
    EXPECT_TRUE(reported_places.empty());
    EXPECT_THROW(From_UTF8("a long text before the bad byte \xFF"), krvu::sfutf8::INVALID_UTFENCODING);
}

TEST_F(Utf16, UnpairedHighSurrogatesAreReportedOnceAndPass) {
    EXPECT_EQ(To_UTF8(u"\xD83D"
                      u"A"),
              "\xED\xA0\xBD"
              "A");
    EXPECT_EQ(reported_places, std::vector<std::int64_t>{1});
    EXPECT_EQ(To_UTF8(u"A\xD83D"), "A\xED\xA0\xBD");
    EXPECT_EQ(reported_places, (std::vector<std::int64_t>{1, 2}));
}

TEST_F(Utf16, Positions) {
    const std::u16string_view text = u"a\xD83D\xDE00"
                                     u"b";
    EXPECT_EQ(Decode_Char(text, 2).code_point, 0x1F600u);
    EXPECT_EQ(Decode_Char(text, 2).next, 4);
    EXPECT_THROW(Decode_Char(text, 5), errors::RANGE_ERROR);
    EXPECT_THROW(Decode_Char(text, 0), errors::RANGE_ERROR);
}

TEST_F(Utf16, BuffersOfSystemCalls) {
    const auto copied = [](std::size_t size, std::string_view text) {
        std::u16string buffer(size, u'#');
        krvu::sfutf16::utils::Copy_UTF8_To_WCHAR_Buffer(buffer, text);
        return buffer;
    };
    using std::literals::string_view_literals::operator""sv;
    EXPECT_EQ(copied(4, "abcdef"), u"abc\0"sv);
    EXPECT_EQ(copied(4, "a"), u"a\0##"sv);
    EXPECT_EQ(copied(1, "abc"), u"\0"sv);
    EXPECT_EQ(copied(0, "abc"), u"");

    char buffer[3] = {'#', '#', '#'};
    EXPECT_THROW(Encode_Into(u"\u20ACa", buffer), errors::RANGE_ERROR);
    EXPECT_EQ(Encode_Into(u"\u00E9", buffer), 2u);
    EXPECT_EQ(std::string_view(buffer, 3), "\xC3\xA9#");
}

TEST(Utf16Buffers, TakeWholeCharactersOnly) {
    using std::literals::string_view_literals::operator""sv;
    const struct {
        std::u32string_view text;
        std::u16string_view stored, copied; // '#': the unit was not written
    } cases[] = {
        {U"\U0001F600", u"\xD83D\xDE00#", u"\xD83D\xDE00\0"sv},
        {U"\U0001F600", u"\xD83D\xDE00", u"\0#"sv},
        {U"a\U0001F600b", u"a#", u"a\0"sv},
        {U"\uFFFFbc", u"\xFFFF\x62", u"\xFFFF\0"sv},
        {U"", u"#", u"\0"sv},
        {U"a", u"", u""},
    };
    for (const auto& [text, stored, copied] : cases) {
        std::u16string first(stored.size(), u'#'), second = first;
        EXPECT_EQ(krvu::sfutf16::utils::Store_UTF32_In_WCHAR_Buffer(first, text), std::min(stored.find(u'#'), stored.size()));
        EXPECT_EQ(first, stored);
        krvu::sfutf16::utils::Copy_UTF32_To_WCHAR_Buffer(second, text);
        EXPECT_EQ(second, copied);
    }
}
