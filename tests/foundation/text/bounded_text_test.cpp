#include "foundation/text/bounded_text.h"

#include <gtest/gtest.h>

#include <string>

#include "base/errors.h"
#include "foundation/text/letters/case_map.h"
#include "foundation/text/letters/utf8.h"
#include "foundation/text/letters/utf8_search.h"
#include "foundation/text/unbounded_text.h"
#include "tests/support/byte_stream.h"

using namespace krvu::sbutf8;
using enum Truncation;

namespace {

// "é" and "😀"
constexpr const char* two = "\xC3\xA9";
constexpr const char* four = "\xF0\x9F\x98\x80";

BOUNDED_5 after(auto&& change, std::string_view start) {
    BOUNDED_5 text(start);
    change(text);
    return text;
}

} // namespace

TEST(Bounded, AreCutAtWholeCharacters) {
    const struct {
        std::string text, right, left;
    } cases[] = {
        {"", "", ""},
        {"abcde", "abcde", "abcde"},
        {"abcdef", "abcde", "bcdef"},
        {std::string("ab") + four, "ab", std::string("b") + four},
        {std::string(two) + four, two, four},
        {std::string(two) + two + two, std::string(two) + two, std::string(two) + two},
        {"\xFD\xBF\xBF\xBF\xBF\xBF", "", ""}, // one character with 6 bytes
        {"\xFF\x80", "\xFF\x80", "\xFF\x80"}, // a text that fits is not checked
    };
    for (const auto& [text, right, left] : cases) {
        EXPECT_EQ(BOUNDED_5(text, Right), right);
        EXPECT_EQ(BOUNDED_5(text, Left), left);
        if (text.size() > 5) {
            EXPECT_THROW(BOUNDED_5{text}, errors::LENGTH_ERROR);
        } else {
            EXPECT_EQ(BOUNDED_5(text), text);
        }
    }
    // An invalid byte after the cut is noticed only when the end of the text is kept.
    EXPECT_EQ(BOUNDED_5("abcdef\xFF", Right), "abcde");
    EXPECT_THROW(BOUNDED_5("abcdef\xFF", Left), krvu::sfutf8::INVALID_UTFENCODING);
}

TEST(Bounded, AssignAndAppendCutBytes) {
    const struct {
        std::string_view start, text, right, left;
    } cases[] = {
        {"abc", "def", "abcde", "bcdef"},    {"abc", "de", "abcde", "abcde"},          {"abcde", "f", "abcde", "bcdef"},
        {"ab", "1234567", "ab123", "34567"}, {"abcd", two, "abcd\xC3", "bcd\xC3\xA9"}, {"", "", "", ""},
    };
    for (const auto& row : cases) {
        EXPECT_EQ(after([&](auto& text) { text.Append(row.text, Right); }, row.start), row.right);
        EXPECT_EQ(after([&](auto& text) { text.Append(row.text, Left); }, row.start), row.left);
        // The start and the text, assigned together.
        const std::string all = std::string(row.start).append(row.text);
        EXPECT_EQ(after([&](auto& text) { text.Set_Bounded_String(all, Right); }, "xyz"), row.right);
        EXPECT_EQ(after([&](auto& text) { text.Set_Bounded_String(all, Left); }, "xyz"), row.left);
    }
    BOUNDED_5 text = "abc";
    EXPECT_THROW(text.Append("def"), errors::LENGTH_ERROR);
    EXPECT_THROW(text.Set_Bounded_String("abcdef", Error), errors::LENGTH_ERROR);
    EXPECT_THROW(text.Concat(text), errors::LENGTH_ERROR);
    EXPECT_EQ(text, "abc");
    EXPECT_EQ(BOUNDED_8("ab").Concat(text), "ababc");
    text.Append(text, Left); // a text can be appended to itself
    EXPECT_EQ(text, "bcabc");
    text.Set_Bounded_String(std::string_view(text).substr(1, 3), Error);
    EXPECT_EQ(text, "cab");
}

TEST(Bounded, ChangeBytesByPosition) {
    const auto cut = [](std::int64_t from, std::int64_t through) {
        return after([&](auto& text) { text.Delete(from, through); }, "abcd");
    };
    EXPECT_EQ(cut(2, 3), "ad");
    EXPECT_EQ(cut(2, 9), "a");
    EXPECT_EQ(cut(5, 5), "abcd");
    EXPECT_EQ(cut(9, 8), "abcd");
    EXPECT_THROW(cut(6, 6), errors::INDEX_ERROR);
    EXPECT_THROW(cut(0, 1), errors::RANGE_ERROR);

    EXPECT_EQ(after([](auto& text) { text.Replace_Element(4, 'x'); }, "abcd"), "abcx");
    EXPECT_THROW(after([](auto& text) { text.Replace_Element(5, 'x'); }, "abcd"), errors::INDEX_ERROR);
}

TEST(Bounded, ReadAndCompareAsTexts) {
    const BOUNDED_8 name = "a\xC3\xA9\xE2\x82\xAC"; // aé€
    EXPECT_EQ(name.Length(), 6);
    EXPECT_EQ(krvu::sfutf8::Char_Count(name), 3u);
    EXPECT_EQ(krvu::sfutf8::To_UTF32(name), U"aé€");
    EXPECT_EQ(BOUNDED_8(krvu::sfutf8::utils::To_Upper(name)), "A\xC3\x89\xE2\x82\xAC");
    EXPECT_EQ(krvu::sfutf8::Index(name, BOUNDED_8("\xE2\x82\xAC")), 4);
    EXPECT_EQ(krvu::suutf8::Slice(name, 2, 3), two);
    EXPECT_EQ(krvu::sfutf8::Trim(BOUNDED_8("  a b ")), "a b");

    EXPECT_LT(BOUNDED_5("ab"), BOUNDED_8("abc"));
    EXPECT_GT(BOUNDED_5(two), BOUNDED_5("z"));
    EXPECT_LT(BOUNDED_5("ab"), "abc");
    EXPECT_GT(std::string("b"), BOUNDED_5("abc"));
    EXPECT_TRUE("ab" == BOUNDED_5("ab") && BOUNDED_5("ab") == BOUNDED_64("ab") && BOUNDED_5() != "a");
}

TEST(Bounded, TravelAsLengthAndWholeBlock) {
    using Bytes = std::vector<std::uint8_t>;
    BOUNDED_8 name = "longer";
    name = "abc";
    EXPECT_EQ(bytes_of(name), (Bytes{3, 0, 0, 0, 'a', 'b', 'c', 0, 0, 0, 0, 0}));
    name.Append("defgh");
    name.Delete(2, 7);
    EXPECT_EQ(bytes_of(name), (Bytes{2, 0, 0, 0, 'a', 'h', 0, 0, 0, 0, 0, 0}));
    EXPECT_EQ(bytes_of(BOUNDED_20()), Bytes(24));

    // Bytes that a peer has left after the end of its text are discarded.
    ByteStream stream{2, 0, 0, 0, 'x', 'y', 'z', 'z', 'z', 'z', 'z', 'z'};
    stream.longest_read = 3;
    root_stream::get(stream, name);
    EXPECT_TRUE(stream.at_end());
    EXPECT_EQ(bytes_of(name), (Bytes{2, 0, 0, 0, 'x', 'y', 0, 0, 0, 0, 0, 0}));

    const std::string full(32, 'f');
    ByteStream whole(bytes_of(BOUNDED_32(full)));
    EXPECT_EQ(whole.bytes.size(), 36u);
    EXPECT_EQ(root_stream::get<BOUNDED_32>(whole), full);

    ByteStream too_long{9, 0, 0, 0, 'a'}, negative{255, 255, 255, 255, 'a'};
    EXPECT_THROW(root_stream::get(too_long, name), errors::RANGE_ERROR);
    EXPECT_THROW(root_stream::get(negative, name), errors::RANGE_ERROR);
    ByteStream torn{3, 0, 0, 0, 'a', 'b', 'c'};
    EXPECT_THROW(root_stream::get(torn, name), errors::END_ERROR);
    EXPECT_EQ(name, "xy");
}
