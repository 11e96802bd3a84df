#include "process/threads/periodic_actions.h"

#include <gtest/gtest.h>

#include <functional>
#include <latch>
#include <regex>
#include <string>
#include <vector>

#include "platform/thread.h"
#include "process/diagnostics/debug_categories.h"
#include "tests/support/written_lines.h"

namespace test_unit {

// Records each call and each end of an action, in their order. Only the dispatcher's thread writes to it.
std::string calls;

// Calls `work` with the number of the call.
struct TPA_TEST : periodic_actions::CPACTION {
    char name;
    std::function<bool(int)> work;
    int called = 0;

    TPA_TEST(char its_name, std::function<bool(int)> its_work) : name(its_name), work(std::move(its_work)) {}
    ~TPA_TEST() override { (calls += '~') += name; }
    bool Execute() override {
        calls += name;
        return work(++called);
    }
};

} // namespace test_unit

namespace {

using Lines = std::vector<std::string>;

struct PeriodicActions : testing::Test {
    WrittenLines written;

    PeriodicActions() {
        test_unit::calls.clear();
        periodic_actions::pause = std::chrono::milliseconds(1);
        periodic_actions::Enable(true);
    }
    ~PeriodicActions() override { periodic_actions::Enable(false); }

    static void add(char name, std::function<bool(int)> work) {
        periodic_actions::Add(std::make_unique<test_unit::TPA_TEST>(name, std::move(work)));
    }
};

} // namespace

TEST_F(PeriodicActions, RunInOrderOnceInEveryRound) {
    periodic_actions::Enable(false);
    std::latch enough(1);
    add('A', [&](int call) {
        if (call == 1) {
            add('C', [&](int later_call) {
                if (later_call == 2) enough.count_down();
                return false;
            });
        }
        return false;
    });
    add('B', [](int call) { return call == 2; });
    EXPECT_EQ(written.take(), Lines()); // both actions wait

    periodic_actions::Enable(true);
    enough.wait();
    periodic_actions::Enable(false);
    EXPECT_TRUE(test_unit::calls.starts_with("AB"
                                             "AB~BC"
                                             "AC"))
        << test_unit::calls;
    EXPECT_TRUE(test_unit::calls.ends_with("AC~A~C")) << test_unit::calls;
    EXPECT_EQ(written.take(), (Lines{"I PAD::TASK STARTED", "I PAD::TASK END"}));
}

TEST_F(PeriodicActions, AreTraced) {
    periodic_actions::Elaborate();
    debuginfo::Set_By_Pattern("DBG.PERIODIC_ACTIONS*", true, true);
    std::latch enough(1);
    add('A', [](int) { return true; });
    add('B', [&](int call) {
        if (call == 32) enough.count_down();
        return false;
    });
    enough.wait();
    periodic_actions::Enable(false);
    debuginfo::Set_By_Pattern("DBG.PERIODIC_ACTIONS*", false, true);

    // The two actions may have been added in different rounds.
    Lines lines = written.take();
    const auto statistics = std::ranges::find_if(lines, [](const std::string& line) { return line.starts_with("I PAD::   "); });
    ASSERT_NE(statistics, lines.end());
    EXPECT_TRUE(std::regex_match(*statistics, std::regex("I PAD::   queued = 1 / [12]  total = \\d+ / \\d+"))) << *statistics;
    EXPECT_EQ(std::count(lines.begin(), statistics, "D PAD::BEGIN"), 31);
    EXPECT_EQ(std::ranges::count(lines, "D  PAD::Action finished TEST_UNIT.TPA_TEST"), 1);
    const std::regex end("D PAD::END   freed = 0  queued = 1 / [12]  threads = \\d+ / \\d+  time = \\d+ms");
    EXPECT_TRUE(std::regex_match(*(statistics - 1), end)) << *(statistics - 1);
    EXPECT_EQ(*(statistics - 2), "D  PAD::Action running TEST_UNIT.TPA_TEST");
}

TEST_F(PeriodicActions, FailingOneEndsThemAll) {
    static std::string place;
    static std::latch reported(1);
    platform::set_escape_handler([](std::string_view its_place) noexcept {
        place = its_place;
        reported.count_down();
    });
    add('A', [](int) -> bool { throw errors::RANGE_ERROR("why"); });
    reported.wait();
    platform::set_escape_handler(nullptr);
    EXPECT_EQ(place, "TPADispatcher_Task");
    EXPECT_EQ(test_unit::calls, "A~A");
    const Lines lines = written.take();
    ASSERT_EQ(lines.size(), 2u);
    EXPECT_TRUE(lines[1].starts_with("E PAD::RANGE_ERRORwhyException name: RANGE_ERROR\n")) << lines[1];
}
