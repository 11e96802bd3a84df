#include "foundation/text/command_line.h"

#include <gtest/gtest.h>

#include <vector>

#include "base/errors.h"

using namespace nrcommand_line;

namespace {

void start_with(const std::vector<const char*>& arguments) { Initialize(static_cast<int>(arguments.size()), arguments.data()); }

} // namespace

TEST(CommandLine, ArgumentsComeBackOneByOneAndTheWholeLineShowsNoPassword) {
    start_with({"/APP/quillon", "/a b", "c", "say \"x\\\"", "caf\xE9", "/APse cret", "", "C:\\my dir\\"});
    EXPECT_EQ(Argument_Count(), 7);
    EXPECT_EQ(Command_Name(), "/APP/quillon");
    EXPECT_EQ(Argument(1), "/a b");
    EXPECT_EQ(Argument(3), "say \"x\\\"");
    EXPECT_EQ(Argument(4), "caf\xC3\xA9");
    EXPECT_EQ(Argument(5), "/APse cret");
    EXPECT_EQ(Command_Line(), "/APP/quillon \"/a b\" c \"say \\\"x\\\\\\\"\" caf\xC3\xA9 /AP*** \"\" \"C:\\my dir\\\\\"");
}

TEST(CommandLine, NumbersWithoutAnArgument) {
    start_with({"quillon"});
    EXPECT_EQ(Argument_Count(), 0);
    EXPECT_THROW(Argument(1), errors::RANGE_ERROR);
    EXPECT_THROW(Argument(0), errors::RANGE_ERROR);
    EXPECT_EQ(Raw_Argument(0), "quillon");
    EXPECT_EQ(Raw_Argument(1), "");
    EXPECT_EQ(Raw_Argument(-1), "");
    EXPECT_EQ(Command_Line(), "quillon");
}

TEST(CommandLine, PrintableArgument) {
    const struct {
        std::string_view argument, shown;
    } cases[] = {
        {"/APsecret", "/AP***"},
        {"-APsecret", "-AP***"},
        {"\\APsecret", "\\AP***"},
        {"APsecret", "AP***"},
        {"\"/AP a b\"", "\"/AP***"},
        {"/\"APsecret\"", "/\"AP***"},
        {"/AP", "/AP"},
        {"/ANuser", "/ANuser"},
        {"@APPLICATION", "@APPLICATION"},
        {"/SMAP1", "/SMAP1"},
        {"", ""},
    };
    for (const auto& row : cases) EXPECT_EQ(printable(row.argument), row.shown);
}
