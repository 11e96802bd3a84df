#include "foundation/text/patterns.h"

#include <gtest/gtest.h>

#include <string>

#include "foundation/text/letters/utf8.h"

using namespace fnmatch;

TEST(Fnmatch, Wildcards) {
    const struct {
        std::string_view name, pattern;
        bool matches;
    } cases[] = {
        {"abc", "a?c", true},
        {"ac", "a?c", false},
        {"abc", "*c", true},
        {"abc", "a*", true},
        {"abc", "ab", false},
        {"abc", "abcd", false},
        {"", "*", true},
        {"", "?", false},
        {"", "*?", false},
        {"", "", true},
        {"abcabd", "*abd", true},
        {"aXbXc", "a*b?c", true},
        {"abab", "*ab*ab*ab", false},
        {"x\\y", "x\\y", true},
        {"\xC3\xA9t\xC3\xA9", "?t?", true},
        {"b", "[abc]", true},
        {"d", "[!abc]", true},
        {"d", "[^abc]", true},
        {"b", "[!abc]", false},
        {"b", "[a-c]", true},
        {"b", "[c-a]", false},
        {"]", "[]]", true},
        {"a", "[!]]", true},
        {"-", "[a-]", true},
        {"z", "[]-z]", true},
        {"b", "[abc", false},
        {"d", "[!abc", false},
        {"b", "[a-", false},
        {"", "[a]", false},
        {"xxbc", "*[ab]c", true},
        {"a[1]", "a[1]", false},
        {"a]", "a]", true},
    };
    for (const auto& row : cases) {
        EXPECT_EQ(Match(row.name, row.pattern, true, false), row.matches) << row.name << " against " << row.pattern;
    }
}

TEST(Fnmatch, LetterCaseAndLiteralBrackets) {
    EXPECT_TRUE(Match("DBG.SOCKET", "dbg.*", false, false));
    EXPECT_FALSE(Match("DBG.SOCKET", "dbg.*", true, false));
    EXPECT_TRUE(Match("\xC3\x89X", "\xC3\xA9[w-y]", false, false)); // a set of small letters also matches capitals
    EXPECT_TRUE(Match("a[1]", "a[1]", true, true));
    EXPECT_TRUE(Match("a[1]b", "a[1]*[abc]", true, true)); // after a '*', a bracket always begins a set
    EXPECT_THROW(Match("\xFF", "*", true, false), krvu::sfutf8::INVALID_UTFENCODING);
}

TEST(Fnmatch, NamesThatAreNotValidUTF8AreReadAsWindows1250) {
    EXPECT_TRUE(Match_Name("od\xE9", "ODÉ"));
    EXPECT_TRUE(Match_Name("odé", "o?\xC9"));
    EXPECT_FALSE(Match_Name("good", "od\xE9"));
    EXPECT_TRUE(Match_Pattern("od\xE9", "od*", nullptr));
}

TEST(Fnmatch, RegularExpressions) {
    EXPECT_EQ(Compile_Regexp("DBG.*"), nullptr);
    EXPECT_TRUE(Match_Pattern("dbg.socket", "dbg.*", Compile_Regexp("dbg.*")));

    const struct {
        std::string_view name, pattern;
        bool matches;
    } cases[] = {
        {"dbg.socket", "!^DBG\\.", true},
        {"a dbg.socket", "!^DBG\\.", false},
        {"table 42 locked", "!\\d+\\s(locked|free)$", true},
        {"[", "![", false},
        {"", "!(", false},
        {"", "!", true},
    };
    for (const auto& row : cases) {
        EXPECT_EQ(Match_Pattern(row.name, row.pattern, Compile_Regexp(row.pattern)), row.matches) << row.pattern;
    }
    EXPECT_FALSE(Match_Pattern("dbg.socket", "!^DBG", Compile_Regexp("!^DBG", true)));
}

// The first two would take years if the function tried all possible ways to match. The last one would need 940 MB of memory.
TEST(Fnmatch, HostilePatternsAreAnsweredAtOnce) {
    const std::string name(5000, 'a');
    EXPECT_FALSE(Match(name, "*a*a*a*a*a*a*a*a*b", true, false));
    EXPECT_FALSE(Match_Pattern(name + "b", "!(a+)+$", Compile_Regexp("!(a+)+$")));

    std::string groups = "!";
    for (int i = 0; i < 6000; ++i) groups += "()";
    EXPECT_FALSE(Match_Pattern("a", groups, Compile_Regexp(groups)));
}
