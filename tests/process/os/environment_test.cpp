#include "process/os/environment.h"

#include <gtest/gtest.h>

#include "foundation/text/letters/utf8.h"
#include "process/settings/expand_environment.h"
#include "tests/support/written_lines.h"

using os_services_env::Get;
using os_services_env::Set;

TEST(Environment, HasTextsOfLimitedLength) {
    EXPECT_EQ(Get("QLN_TEST_NONE"), "");
    std::string longest;
    for (int i = 0; i < 4095; ++i) longest += "ž"; // counted in 16-bit units, not in bytes
    Set("QLN_TEST_A", longest);
    EXPECT_EQ(Get("QLN_TEST_A"), longest);
    Set("QLN_TEST_A", longest + "x");
    EXPECT_THROW(Get("QLN_TEST_A"), errors::RANGE_ERROR);
    EXPECT_THROW(Set("QLN_TEST_A", "\xFF"), krvu::sfutf8::INVALID_UTFENCODING);
    Set("QLN=TEST", "x"); // the system refuses this name, which must not cause an error
    EXPECT_EQ(Get("QLN=TEST"), "");
}

TEST(Environment, ExpandsInPathsAndReportsWhatIsMissing) {
    const WrittenLines lines;
    Set("QLN_TEST_DIR", "/srv/ž");
    Set("QLN_TEST_LONG", std::string(5000, 'x'));
    struct Case {
        std::string text, result, unknown = "-";
    };
    for (const Case& c : std::vector<Case>{{"%QLN_TEST_DIR%\\log", "/srv/ž\\log"},
                                           {"a%QLN_TEST_NONE%x", "ax", "QLN_TEST_NONE"},
                                           {"%QLN_TEST_LONG%", "", "QLN_TEST_LONG"},
                                           {"a%%b", "ab", ""},
                                           {"%\xFF%b", "b", "\xFF"},
                                           {"a%", "a"},
                                           {"a%b", "a"}}) {
        EXPECT_EQ(argset::Expand_Environment(c.text), c.result);
        std::vector<std::string> expected;
        if (c.unknown != "-") expected = {"E INSTALLATION ERROR: Can't expand environment variable \"" + c.unknown + "\""};
        EXPECT_EQ(WrittenLines::take(), expected) << c.text;
    }
}
