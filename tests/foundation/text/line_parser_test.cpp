#include "foundation/text/line_parser.h"

#include <gtest/gtest.h>

using line_parser::Parse;
using line_parser::Token;
using line_parser::TTOKENLIST;

TEST(LineParser, Tokens) {
    const struct {
        const char* line;
        TTOKENLIST tokens;
    } cases[] = {
        {"set  level\t3 ", {"set", "level", "3"}},
        {"write \"a b\" c", {"write", "\"a b\"", "c"}},
        {"x\"y z\"w", {"x\"y z\"", "w"}},
        {"\"open end ", {"\"open end "}},
        {"\"\"\"", {"\"\"", "\""}},
        {"žltý kôň", {"žltý", "kôň"}},
        {" \t\r\n", {}},
    };
    for (const auto& row : cases) EXPECT_EQ(Parse(row.line), row.tokens) << row.line;
}

TEST(LineParser, TokenByIndex) {
    const TTOKENLIST tokens = Parse("set level");
    EXPECT_EQ(Token(tokens, 1), "level");
    EXPECT_EQ(Token(tokens, -1), "set");
    EXPECT_THROW(Token(tokens, 2), line_parser::INVALID_INDEX);
    EXPECT_THROW(Token({}, 0), line_parser::INVALID_INDEX);
    EXPECT_THROW(Token({}, -1), line_parser::UNEXPECTED_ERROR);
}
