#include "foundation/text/unbounded_text.h"

#include <gtest/gtest.h>

#include <sys/resource.h>

#include "base/errors.h"
#include "foundation/text/letters/utf8.h"
#include "foundation/text/letters/utf8_search.h"
#include "foundation/text/raw_texts.h"
#include "tests/support/byte_stream.h"

using namespace krvu::suutf8;
using charencoding::ENCODING;

TEST(UnboundedText, HasItsStreamForm) {
    using Bytes = std::vector<std::uint8_t>;
    EXPECT_EQ(bytes_of(std::string()), (Bytes{1, 0, 0, 0, 0, 0, 0, 0}));
    EXPECT_EQ(bytes_of(std::string("abc")), (Bytes{1, 0, 0, 0, 3, 0, 0, 0, 'a', 'b', 'c'}));

    const struct {
        std::uint8_t first, last;
        std::string_view text;
    } cases[] = {{1, 0, ""}, {5, 4, ""}, {5, 0, ""}, {0, 0, "a"}, {1, 3, "abc"}, {3, 5, "abc"}};
    for (const auto& row : cases) {
        ByteStream stream{row.first, 0, 0, 0, row.last, 0, 0, 0, 'a', 'b', 'c'};
        stream.longest_read = 2;
        std::string text = "old";
        root_stream::get(stream, text);
        EXPECT_EQ(text, row.text);
        EXPECT_EQ(stream.position, 8 + row.text.size());
    }
}

TEST(UnboundedText, BadStreamFormsLeaveTheTargetAndTheMemory) {
    std::string text = "a text that is longer than a short one";
    const std::string old = text;
    ByteStream negative{255, 255, 255, 255, 0, 0, 0, 0};
    EXPECT_THROW(root_stream::get(negative, text), errors::RANGE_ERROR);
    EXPECT_EQ(negative.position, 4u);
    ByteStream too_long{0, 0, 0, 0, 255, 255, 255, 127};
    EXPECT_THROW(root_stream::get(too_long, text), errors::RANGE_ERROR);
    ByteStream no_text{1, 0, 0, 0, 3, 0};
    EXPECT_THROW(root_stream::get(no_text, text), errors::END_ERROR);

    const auto peak = [] {
        rusage usage{};
        getrusage(RUSAGE_SELF, &usage);
        return usage.ru_maxrss; // KiB
    };
    const long before = peak();
    ByteStream two_gib{1, 0, 0, 0, 255, 255, 255, 127, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10};
    EXPECT_THROW(root_stream::get(two_gib, text), errors::END_ERROR);
    EXPECT_LT(peak() - before, 16 * 1024);
    EXPECT_EQ(text, old);
}

TEST(UnboundedText, CharactersAndEnds) {
    EXPECT_EQ(Replicate_UTF32(3, U'é'), "\xC3\xA9\xC3\xA9\xC3\xA9");
    EXPECT_EQ(Replicate_UTF32(0, U'é'), "");
    EXPECT_EQ(Head("\xC3\xA4\x62", 4, U'.'), "\xC3\xA4\x62..");
    EXPECT_EQ(Head("\xC3\xA4\x62", 1, U'.'), "\xC3\xA4");

    // These functions return false when the two texts are equal.
    EXPECT_TRUE(Starts_With("abc", "ab") && Starts_With("abc", "") && Ends_With("abc", "bc"));
    EXPECT_FALSE(Starts_With("abc", "abc") || Starts_With("", "") || Ends_With("abc", "abc") || Ends_With("abc", "ab"));
}

TEST(UnboundedText, FromUTF16UpToALoneSurrogate) {
    using namespace std::string_view_literals;
    const struct {
        std::string_view units, text;
    } cases[] = {
        {"\0A\xD8\x3D\xDE\0\0B"sv, "A\xF0\x9F\x98\x80\x42"},
        {"\0A\xDC\0\0B"sv, "A"},
        {"\0A\xD8\0\0B\0C"sv, "A"},
        {"\0A\0\0\0B\0"sv, "A\0B"sv},
        {"", ""},
    };
    for (const auto& row : cases) {
        EXPECT_EQ(From_UTF16BE(row.units), row.text);
        std::string swapped(row.units);
        for (std::size_t i = 1; i < swapped.size(); i += 2) std::swap(swapped[i - 1], swapped[i]);
        EXPECT_EQ(From_UTF16LE(swapped), row.text);
    }
}

TEST(UnboundedText, SearchesAndCutsByPosition) {
    using enum krvu::sfutf8::Direction;
    const std::string_view text = "abcab";
    const struct { std::int64_t start, forward, backward; } cases[] = {{1, 1, 0}, {2, 4, 1}, {4, 4, 1}, {5, 0, 4}};
    for (const auto& row : cases) {
        EXPECT_EQ(Index_From(text, "ab", row.start, Forward), row.forward);
        EXPECT_EQ(Index_From(text, "ab", row.start, Backward), row.backward);
    }
    EXPECT_EQ(Index_From("", "", 7, Backward), 0);
    EXPECT_THROW(Index_From(text, "", 1, Forward), errors::RANGE_ERROR);
    EXPECT_THROW(Index_From(text, "a", 0, Forward), errors::RANGE_ERROR);
    EXPECT_THROW(Index_From(text, "a", 6, Backward), errors::RANGE_ERROR);

    EXPECT_EQ(Slice(text, 2, 3), "bc");
    EXPECT_EQ(Slice(text, 2, 3).first(), 2);
    EXPECT_EQ(Slice(text, 6, 5), "");
    EXPECT_EQ(Slice(text, 3, 1), "");
    EXPECT_THROW(Slice(text, 7, 5), errors::INDEX_ERROR);
    EXPECT_THROW(Slice(text, 1, 6), errors::INDEX_ERROR);
    EXPECT_THROW(Slice(text, 0, 5), errors::RANGE_ERROR);
}

TEST(UnboundedText, EditsByPosition) {
    const auto after = [](auto&& change) {
        std::string text = "abc";
        change(text);
        return text;
    };
    const auto replaced = [&](std::int64_t low, std::int64_t high) {
        return after([&](auto& text) { Replace_Slice(text, low, high, "XY"); });
    };
    EXPECT_EQ(replaced(2, 2), "aXYc");
    EXPECT_EQ(replaced(2, 9), "aXY");
    EXPECT_EQ(replaced(2, 1), "aXYbc");
    EXPECT_EQ(replaced(4, 0), "abcXY");
    EXPECT_THROW(replaced(5, 5), errors::RANGE_ERROR);
    EXPECT_THROW(replaced(0, 1), errors::RANGE_ERROR);

    const auto deleted = [&](std::int64_t from, std::int64_t through) {
        return after([&](auto& text) { Delete(text, from, through); });
    };
    EXPECT_EQ(deleted(1, 3), "");
    EXPECT_EQ(deleted(2, 2), "ac");
    EXPECT_EQ(deleted(9, 8), "abc");
    EXPECT_THROW(deleted(2, 4), errors::RANGE_ERROR);
    EXPECT_THROW(deleted(0, 1), errors::RANGE_ERROR);

    EXPECT_EQ(after([](auto& text) { Replace_Element(text, 3, 'x'); }), "abx");
    EXPECT_THROW(after([](auto& text) { Replace_Element(text, 4, 'x'); }), errors::RANGE_ERROR);
}

TEST(UnboundedText, FromMemory) {
    static std::int64_t reported = 0;
    krvu::sfutf8::set_error_hook([](const krvu::sfutf8::Text&, std::int64_t position) { reported = position; });
    EXPECT_EQ(krvu::suutf8::utils::From_Buffer("H\xC3\xA9", 3), "H\xC3\xA9");
    EXPECT_EQ(reported, 0);
    EXPECT_EQ(krvu::suutf8::utils::From_Buffer("\xC3\x28", 2), "");
    EXPECT_EQ(reported, 2);
    krvu::sfutf8::set_error_hook(nullptr);
    EXPECT_EQ(krvu::suutf8::utils::From_Buffer(nullptr, 5), "");
    EXPECT_EQ(krvu::suutf8::utils::From_Buffer("abc", -1), "");

    EXPECT_EQ(krvu::suutf8::utils::From_Buffer_Encoded("H\xE9", 2, ENCODING::UTF_8), "");
    EXPECT_EQ(krvu::suutf8::utils::From_Buffer_Encoded("H\xE9", 2, ENCODING::WINDOWS_1250), "H\xC3\xA9");

    EXPECT_EQ(krvu::suutf8::utils::From_C_8Bit("A\xE9\0B", 10, ENCODING::WINDOWS_1250), "A\xC3\xA9");
    EXPECT_EQ(krvu::suutf8::utils::From_C_8Bit("A\xE9\0B", 1, ENCODING::WINDOWS_1250), "A");
    for (const ENCODING refused : {ENCODING::UTF_8, ENCODING::UTF_16BE, ENCODING::UTF_16LE}) {
        EXPECT_THROW(krvu::suutf8::utils::From_C_8Bit("A", 1, refused), errors::PROGRAM_ERROR);
    }
}
