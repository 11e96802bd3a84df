#include "console/monitors/action_monitor.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <regex>
#include <vector>

#include "platform/thread.h"
#include "tests/support/temporary_directory.h"
#include "tests/support/written_lines.h"

using namespace actionmonitor;

namespace {

using Lines = std::vector<std::string>;

const std::string rule = "D " + std::string(105, '=');

struct ActionMonitor : testing::Test {
    WrittenLines written;
    TransactionMonitor monitor;

    // The lines on the console, with T for every time and K for the thread and its calls.
    static Lines shown(auto&& dump) {
        WrittenLines::take();
        EXPECT_TRUE(dump());
        Lines lines = WrittenLines::take();
        for (std::string& line : lines) {
            line = std::regex_replace(line, std::regex(R"(\d\d:\d\d:\d\d\.\d{3} \d\d-\d\d-\d{4})"), "T");
            line = std::regex_replace(line, std::regex("T;[0-9A-Za-z_]+;( 0x[0-9A-F]{8,})+"), "T;K");
        }
        return lines;
    }
    Lines dumped(std::int32_t id = 0) {
        return shown([&] { return monitor.Dump_Transactions(id, ""); });
    }

    static void advance_clock(double seconds) { nrcalendar::Set_Clock(nrcalendar::Clock() + seconds); }
    ~ActionMonitor() override { nrcalendar::Set_Clock(nrcalendar::Raw_Clock()); }
};

} // namespace

TEST_F(ActionMonitor, CountsRepeatedActionsOfOnePlaceAndThread) {
    const auto record = [&](std::string_view comment) { monitor.Record_Transaction(7, comment, false); };
    record("while it is off");
    monitor.Switch_On(10);
    for (const char* comment : {"a", "b", "a;b\n"}) record(comment);
    platform::Thread("other", 0, [&] { record("other"); }).join();
    record("again");
    monitor.Switch_Off();
    record("off again");

    const std::string header = "D ID;time;task;traceback;comment;count;";
    EXPECT_EQ(dumped(), (Lines{"D Time T : 1 transaction(s) (+ 0 in history with depth 10 s). ON = FALSE.", rule, header,
                               "D 7;T;K;a|b ;3;", "D 7;T;K;other;1;", "D 7;T;K;again;1;", rule}));
    EXPECT_EQ(dumped(7).at(6), "D (find transaction 7 - SUCCESSFUL)");
    EXPECT_EQ(dumped(8).at(3), "D (find transaction 8 - FAILED)");
    monitor.Clear();
    EXPECT_EQ(dumped().size(), 4u);
}

TEST_F(ActionMonitor, KeepsEndedTransactionsForAWhile) {
    monitor.Switch_On(10);
    monitor.Record_Transaction(1, "freed", true);
    advance_clock(5);
    monitor.Record_Transaction(2, "found", false);
    Lines lines = dumped();
    EXPECT_EQ(lines[0], "D Time T : 1 transaction(s) (+ 1 in history with depth 10 s). ON = TRUE.");
    EXPECT_EQ(Lines(lines.begin() + 3, lines.end()), (Lines{"D 2;T;K;found;1;", rule, "D 1;T;K;freed;1;", rule}));
    EXPECT_EQ(dumped(1).at(3), "D (find transaction 1 - FAILED)");

    advance_clock(6);
    EXPECT_EQ(dumped(), lines); // only a new recording removes old entries
    monitor.Record_Transaction(2, "found", false);
    EXPECT_EQ(dumped()[0], "D Time T : 1 transaction(s) (+ 0 in history with depth 10 s). ON = TRUE.");
    monitor.Switch_On(0);
    monitor.Record_Transaction(2, "freed", true);
    EXPECT_EQ(dumped()[0], "D Time T : 0 transaction(s) (+ 0 in history with depth 0 s). ON = TRUE.");
}

TEST_F(ActionMonitor, KeepsTheLastThousandActions) {
    monitor.Switch_On(10);
    for (int i = 0; i < 600; ++i) { // two places in turn, so each call is a new action
        monitor.Record_Transaction(1, "a" + std::to_string(i), false);
        monitor.Record_Transaction(1, "b" + std::to_string(i), false);
    }
    const TemporaryDirectory directory;
    ASSERT_TRUE(monitor.Dump_Transactions(0, directory / "dump.csv"));
    const std::string text = content_of(directory / "dump.csv");
    EXPECT_EQ(std::ranges::count(text, '\n'), 1002); // with the two lines of the heading
    EXPECT_EQ(text.find(";b99;"), text.npos);
    EXPECT_NE(text.find(";a100;"), text.npos);
}

TEST_F(ActionMonitor, DumpsIntoAFile) {
    monitor.Switch_On(10);
    monitor.Record_Transaction(1, "ž", true);
    const TemporaryDirectory directory;
    const std::string file = directory.file("dump.csv", "old");
    EXPECT_TRUE(monitor.Dump_Transactions(0, file));
    const std::string text = content_of(file);
    EXPECT_TRUE(text.starts_with("\xEF\xBB\xBFTime ")) << text;
    EXPECT_TRUE(text.ends_with(";ž;1;\r\n")) << text;
    EXPECT_EQ(text.find("=="), text.npos) << text;

    EXPECT_FALSE(monitor.Dump_Transactions(0, directory / "none/dump.csv"));
    EXPECT_FALSE(monitor.Dump_Transactions(0, "/dev/full"));
    EXPECT_EQ(written.take(), Lines());
}

TEST_F(ActionMonitor, KnowsConnections) {
    ConnectionMonitor connections;
    const auto dump = [&](std::uint32_t id) { return shown([&] { return connections.Dump_Connections(id, ""); }); };
    connections.Switch_On(10);
    connections.Record_Connection(4'000'000'000, "first", false);
    EXPECT_NEAR(connections.Logon_Time(4'000'000'000), nrcalendar::Clock(), 5);
    EXPECT_EQ(connections.Logon_Time(5), 0.0);
    connections.Set_Connection_Comment(4'000'000'000, "a;b");
    EXPECT_EQ(dump(4'000'000'000).at(3), "D 4000000000;T;K;;;;a|b;");
    connections.Record_Connection(5, "only its end", true);
    const Lines lines = dump(0);
    EXPECT_EQ(lines[0], "D Time T : 1 connection(s) and (+ 1 in history with depth 10 s). ON = TRUE.");
    EXPECT_EQ(lines[2], "D ID;logon_time;logon_task;logon_traceback;logoff_time;logoff_task;logoff_traceback;comment;");
    EXPECT_EQ(lines[5], "D 5;;;;T;K;only its end;");
}
