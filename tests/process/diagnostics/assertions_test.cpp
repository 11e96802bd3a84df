#include "process/diagnostics/assertions.h"

#include <gtest/gtest.h>

#include <stdexcept>

#include "process/diagnostics/debug_categories.h"
#include "tests/support/source_line.h"
#include "tests/support/written_lines.h"

namespace {

// The line that was written since the last call, or an empty text. There must not be more than one.
std::string written_line() {
    const std::vector<std::string> lines = WrittenLines::take();
    EXPECT_LE(lines.size(), 1U);
    return lines.empty() ? "" : lines.front();
}

std::string place(int line) { return "assertions_test.cpp:" + std::to_string(line); }

} // namespace

TEST(Assertions, AreWrittenWhenForcedOrSwitchedOn) {
    assertutils::Initialize();
    const WrittenLines lines;
    assertutils::Report("no owner", false);
    EXPECT_EQ(written_line(), "");

    assertutils::Report("no owner", true);
    const int line = __LINE__ - 1;
    std::string written = written_line();
    const std::string lead = "W ASSERTION FAILED: \"no owner\" ";
    ASSERT_TRUE(written.starts_with(lead + " 0x")) << written;
    EXPECT_NE(source_lines(written).find(place(line)), std::string::npos) << written;

    debuginfo::Set_By_Pattern("DBG.SHOW.ASSERTIONS*", true, true);
    assertutils::Report_Wide(U"ž", false);
    written = written_line();
    EXPECT_TRUE(written.starts_with("W ASSERTION FAILED: \"ž\" 0x")) << written;
    EXPECT_NE(written.find(place(__LINE__ - 3)), std::string::npos) << written;
    EXPECT_EQ(assertutils::Traceback_Image(500), "");
    debuginfo::Set_By_Pattern("DBG.SHOW.ASSERTIONS*", false, true);
}

TEST(Occurrence, KnowsTheRaisingLineOfEveryException) {
    using Raise = void (*)();
    struct Case {
        Raise raise;
        std::string name;
        int line;
    };
    const Case cases[] = {
        {[] { throw errors::PROGRAM_ERROR("why"); }, "PROGRAM_ERROR", __LINE__},
        {[] { throw std::runtime_error("why"); }, "std::runtime_error", __LINE__},
        {[] { throw 1; }, "int", __LINE__},
    };
    for (const Case& test : cases) {
        try {
            test.raise();
        } catch (...) {
            const assertutils::Occurrence raised = assertutils::occurrence();
            EXPECT_EQ(raised.name, test.name);
            EXPECT_NE(assertutils::symbolic_image(raised.chain).find(place(test.line)), std::string::npos) << test.name;
            const std::string message = test.name == "int" ? "" : "why";
            EXPECT_EQ(assertutils::Exception_Report(std::current_exception(), ""),
                      "Exception: " + test.name + "\nMessage: " + message +
                          "\nCustom message: \nTraceback:" + assertutils::addresses_image(raised.chain));
        }
    }
}
