#include "foundation/text/sql_text.h"

#include <gtest/gtest.h>

#include <string>

using enum sql_text::Dialect;

TEST(SqlText, IsSplitAsTheDatabaseReadsIt) {
    const struct {
        sql_text::Dialect dialect;
        std::string_view text, tokens;
    } cases[] = {
        {mariadb, "a # b'\nc-- d\ne--f /* /* g */ h", "a c e - - f h"},
        {mariadb, "/*!50000 a */ /*M! b */ /* c", "a b"},
        {mariadb, R"('a\'b' "c\"d" `e\`f)", R"('a\'b' "c\"d" `e\` f)"},
        {mariadb, "--", ""},
        {postgresql, "a # b --c\rd /* /* e */ f */ g", "a # b d g"},
        {postgresql, R"('a\' E'b\'c' "d\" $$e'$$ $x1$f$$ $x1$ $1 h$$)", R"('a\' E 'b\'c' "d\" $$e'$$ $x1$f$$ $x1$ $ 1 h$$)"},
        {postgresql, "e'a'\n'\\'' b", "e 'a' '\\'' b"},
        {sqlite, "a --b\rc\nd [e'f] `g[h` /* /* i */ j", "a d [e'f] `g[h` j"},
        {unknown, "a --b\nc # /* d */ 'e;''f' \"g", "a c # 'e;' 'f' \"g"},
    };
    for (const auto& [dialect, text, expected] : cases) {
        std::string found;
        sql_text::Tokens tokens(text, dialect);
        for (std::string_view token; !(token = tokens.next()).empty();)
            found += (found.empty() ? "" : " ") + std::string(token);
        EXPECT_EQ(found, expected) << text;
    }
}

TEST(SqlText, IsAlsoReadWithTheOtherSettingsOfASession) {
    const auto has_b = [](sql_text::Tokens tokens) {
        std::string_view word;
        while (!(word = tokens.next_word()).empty() && !sql_text::is(word, "B")) {
        }
        return !word.empty();
    };
    EXPECT_TRUE(may_hold(R"('\' b ')", mariadb, has_b));     // with NO_BACKSLASH_ESCAPES
    EXPECT_TRUE(may_hold(R"("\" b ")", mariadb, has_b));     // with ANSI_QUOTES
    EXPECT_TRUE(may_hold(R"('\'' b ')", postgresql, has_b)); // without standard_conforming_strings
    EXPECT_FALSE(may_hold(R"('\'' b ')", sqlite, has_b));
}
