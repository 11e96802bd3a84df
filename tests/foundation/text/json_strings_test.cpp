#include "foundation/text/json_strings.h"

#include <gtest/gtest.h>

#include "foundation/text/letters/utf8.h"

TEST(StringEscape, QuotesTextsForJson) {
    const struct {
        std::string_view text, escaped;
    } cases[] = {
        {"", "\"\""},
        {"a\"b\\c", "\"a\\\"b\\\\c\""},
        {"a\t\r\nb", "\"ab\""},
        {"/\x7F\xC3\xA9", "\"/\x7F\xC3\xA9\""},
        {"\xC0\xA2", "\"\\\"\""}, // a quotation mark in an overlong UTF-8 form
    };
    for (const auto& row : cases) EXPECT_EQ(strescape::Escape_UTF8(row.text), row.escaped);
    EXPECT_THROW(strescape::Escape_UTF8("a\xFF"), krvu::sfutf8::INVALID_UTFENCODING);
}
