#include "foundation/text/letters/utf8.h"

#include <gtest/gtest.h>

using namespace krvu::sfutf8;

namespace {

int reports = 0;
std::int64_t reported_position = 0;

void note(const Text&, std::int64_t position) {
    ++reports;
    reported_position = position;
}

// Reports an invalid text. As the real report does, this converts the text again.
void convert_again(const Text& text, std::int64_t position) {
    note(text, position);
    To_UTF32(text);
}

struct WithHook : testing::Test {
    void SetUp() override { reports = 0; }
    void TearDown() override { krvu::sfutf8::set_error_hook(nullptr); }
};

} // namespace

using Utf8 = WithHook;

TEST_F(Utf8, EveryLengthAndTheFormsThatPeersSend) {
    const struct {
        std::string_view bytes;
        char32_t code_point;
    } cases[] = {
        {"a", 'a'},
        {"\xC3\xA9", 0xE9},
        {"\xE2\x82\xAC", 0x20AC},
        {"\xF0\x9F\x98\x80", 0x1F600},
        {"\xC0\x80", 0},
        {"\xED\xA0\x80", 0xD800},
        {"\xF4\x90\x80\x80", 0x110000},
        {"\xF8\x88\x80\x80\x80", 0x200000},
        {"\xFD\xBF\xBF\xBF\xBF\xBF", 0x7FFFFFFF},
    };
    for (const auto& row : cases) {
        EXPECT_EQ(To_UTF32(row.bytes), std::u32string(1, row.code_point));
        if (row.code_point != 0) {
            EXPECT_EQ(From_UTF32_Char(row.code_point), row.bytes);
        }
    }
    EXPECT_THROW(From_UTF32_Char(0x80000000), errors::RANGE_ERROR);
    EXPECT_EQ(UTF16_Length("a\xF0\x9F\x98\x80"), 3u);
}

TEST_F(Utf8, FaultsAndWhereTheyAreReported) {
    const struct {
        std::string_view bytes;
        const char* message;
        std::int64_t decoding, validating; // the positions of the error
    } cases[] = {
        {"a\xFE", "krvu-sfutf8:380", 2, 2},
        {"\x80", "krvu-sfutf8:380", 1, 1},
        {"ab\xE2\x82", "krvu-sfutf8:387", 3, 3},
        {"\xE2"
         "A\xAC",
         "krvu-sfutf8:396", 1, 2},
    };
    for (const auto& row : cases) {
        krvu::sfutf8::set_error_hook(&note);
        reports = 0;
        try {
            Char_Count(row.bytes);
            ADD_FAILURE();
        } catch (const INVALID_UTFENCODING& failure) {
            EXPECT_EQ(failure.message(), row.message);
        }
        EXPECT_EQ(reports, 1);
        EXPECT_EQ(reported_position, row.decoding);

        EXPECT_FALSE(Is_Valid(row.bytes, &note));
        EXPECT_EQ(reports, 2);
        EXPECT_EQ(reported_position, row.validating);
        EXPECT_FALSE(Is_Valid(row.bytes));
        EXPECT_EQ(reports, 2);
    }
}

TEST_F(Utf8, AReporterThatReadsTheBadTextIsNotEnteredAgain) {
    krvu::sfutf8::set_error_hook(&convert_again);
    EXPECT_THROW(Char_Count("\xFF"), INVALID_UTFENCODING);
    EXPECT_EQ(reports, 1);
}

TEST_F(Utf8, PositionsAreTheTextsOwn) {
    const Text text("a\xC3\xA9", 5);
    EXPECT_EQ(Decode_Char(text, 6).next, 8);
    EXPECT_THROW(Decode_Char(text, 8), errors::RANGE_ERROR);
    EXPECT_THROW(Decode_Char(text, 1), errors::RANGE_ERROR);
}

TEST(Utf8Pieces, KeepTheirPositions) {
    const Text text("abcdef", 3);
    const Text slice = Slice(text, 2, 4);
    EXPECT_EQ(slice, Text("bcd"));
    EXPECT_EQ(slice.first(), 4);
    EXPECT_EQ(Slice(text, 2, 1), Text());
    EXPECT_THROW(Slice(text, 2, 7), errors::RANGE_ERROR);
    EXPECT_THROW(Slice(text, 0, 1), errors::RANGE_ERROR);
    EXPECT_EQ(Concat(slice, text), Text("bcdabcdef"));
    EXPECT_EQ(Concat(slice, text).first(), 4);
    EXPECT_EQ(Concat("", slice).first(), 4);
    EXPECT_EQ(Insert("ab", 3, "c"), "abc");
    EXPECT_EQ(Insert("ab", 1, "c"), "cab");
    EXPECT_THROW(Insert("ab", 4, "c"), errors::RANGE_ERROR);
    EXPECT_EQ(Element("ab", 2), 'b');
    EXPECT_THROW(Element("ab", 3), errors::RANGE_ERROR);
    EXPECT_THROW(Text("a", 0), errors::RANGE_ERROR);
}

TEST(Utf8CutPoints, SplitNoCharacter) {
    const Text text("a\xC3\xA9\xE2\x82\xAC", 1); // characters at the bytes 1, 2-3 and 4-6
    const std::int64_t ends[] = {0, 1, 1, 3, 3, 3, 6};
    const std::int64_t starts[] = {0, 1, 2, 4, 4, 7, 7};
    const std::string_view cuts[] = {"", "a", "a", "a\xC3\xA9", "a\xC3\xA9", "a\xC3\xA9", text, text};
    for (std::int64_t position = 1; position <= text.last(); ++position) {
        EXPECT_EQ(Last_Whole_Char_End(text, position), ends[position]);
        EXPECT_EQ(Next_Char_Start(text, position), starts[position]);
    }
    for (std::size_t maximum = 0; maximum < std::size(cuts); ++maximum) EXPECT_EQ(Cut_To_Length(text, maximum), cuts[maximum]);

    EXPECT_EQ(Cut_To_Length("ab\xFF", 2), "ab");
    EXPECT_THROW(Cut_To_Length("ab\xFF", 3), INVALID_UTFENCODING);
    EXPECT_EQ(Last_Whole_Char_End("\x80\x80"
                                  "A",
                                  2),
              0);
    EXPECT_EQ(Next_Char_Start("\x80\x80"
                              "A",
                              1),
              3);
    EXPECT_EQ(Next_Char_Start("\xF8\x88\x80\x80\x80"
                              "A",
                              1),
              6);
    EXPECT_EQ(Next_Char_Start(Text("\x80"
                                   "A",
                                   5),
                              5),
              6);
    EXPECT_EQ(Last_Whole_Char_End(Text("A\xC3", 5), 6), 5);
    EXPECT_THROW(Last_Whole_Char_End("a", 2), errors::RANGE_ERROR);
}
