#include "console/monitors/database_trace.h"

#include <gtest/gtest.h>

#include "tests/support/test_settings.h"
#include "tests/support/written_lines.h"

using textlog::CTEXTLOG;

namespace {

// The texts of the lines in a log file, without the times.
std::string texts(const std::string& path) {
    constexpr std::size_t stamp = std::string_view("hh:mi:ss.mss dd.mm ").size();
    const std::string content = content_of(path);
    std::string result;
    for (std::size_t start = 0; start < content.size();) {
        const std::size_t end = content.find("\r\n", start);
        result += content.substr(start + stamp, end - start - stamp) + " ";
        start = end + 2;
    }
    return result;
}

} // namespace

TEST(Trace, GoesToTheConsoleAndToOneTextLog) {
    const TemporaryDirectory directory;
    const TestSettings settings(std::string(TestSettings::installation) + "ApplDir=\"" + directory.path() + "\"\n");
    const WrittenLines lines;
    CTEXTLOG own, closed;
    ASSERT_TRUE(textlog::Open(own, 1, "app", "own"));
    ASSERT_TRUE(textlog::Open(textlog::Default_Log(), 1, "app", "all"));
    qln_trace::Initialize();
    const auto never = []() -> std::string { throw std::logic_error("made for a trace that is off"); };

    qln_trace::Trace_Sql(&own, true, never);
    qln_trace::Trace_Data(&own, never);
    qln_trace::Warning(&own, "W1");
    qln_trace::Error(&closed, "E1", false);
    qln_trace::Error(nullptr, "E2", true);

    debuginfo::Set_By_Pattern("DBG.QUILLON*", true, true);
    EXPECT_TRUE(qln_trace::Data_On() && qln_trace::Sql_Connect_On() && qln_trace::Performance_On());
    qln_trace::Trace_Sql(&own, false, never);
    qln_trace::Trace_Sql(&own, true, "S1");
    qln_trace::Trace_Sql(&closed, true, [] { return std::string("S2"); });
    qln_trace::Trace_Data(nullptr, std::string("D1"));

    EXPECT_EQ(WrittenLines::take(), (std::vector<std::string>{"W W1", "E E1", "E E2", "P S1", "P S2", "P D1"}));
    EXPECT_EQ(texts(directory / "app/trace/own.log"), "W1 S1 ");
    EXPECT_EQ(texts(directory / "app/trace/own_ERR.log"), "");
    EXPECT_EQ(texts(directory / "app/trace/all.log"), "E2 S2 D1 ");
    EXPECT_EQ(texts(directory / "app/trace/all_ERR.log"), "E1 E2 ");
}
