#include "foundation/clocks/base_clock.h"

#include <gtest/gtest.h>

#include <array>
#include <limits>

#include <fcntl.h>
#include <unistd.h>

#include "base/errors.h"

namespace {

constexpr std::int64_t second = 1'000'000'000;
constexpr std::int64_t start = 1'700'000'000 * second;

// Simulates the computer's two clocks. Each reading of the system time moves it forward by `step`, as if the call took a long
// time.
struct Machine {
    std::int64_t counter = 77;
    std::int64_t system_time = start;
    std::int64_t step = 0;
};
Machine machine;

void pass(std::int64_t time) {
    machine.counter += time;
    machine.system_time += time;
}

struct NrosPrimitives : testing::Test {
    NrosPrimitives() { machine = {}; }
    nros_primitives::BaseClock make_clock() {
        return {[] { return machine.counter; }, [] { return machine.system_time += machine.step; }};
    }
};

} // namespace

TEST_F(NrosPrimitives, FollowsTheCounterAndTakesANewBaseEveryMinute) {
    auto clock = make_clock();
    pass(1);
    EXPECT_EQ(clock.Clock(), start + 1); // the first reading sets a new base
    machine.system_time += 5'000'000;    // too small for a new base, so it shows which base is used
    pass(59 * second);
    EXPECT_EQ(clock.Clock(), start + 1 + 59 * second);
    pass(2 * second);
    EXPECT_EQ(clock.Clock(), start + 1 + 61 * second + 5'000'000);
}

TEST_F(NrosPrimitives, FollowsTheSystemTimeAtTheNextReading) {
    auto clock = make_clock();
    clock.Clock();
    for (const std::int64_t change : {3600 * second, -3600 * second, std::int64_t{21'000'000}}) {
        pass(second);
        machine.system_time += change;
        EXPECT_EQ(clock.Clock(), machine.system_time);
    }
    // The system time is set back by twice the time that has passed. It is then as far before the base as it was after it.
    pass(10 * second);
    machine.system_time -= 20 * second;
    EXPECT_EQ(clock.Clock(), machine.system_time);
}

TEST_F(NrosPrimitives, AStandingCounterKeepsTheTimeUntilTheSystemTimeHasMovedAway) {
    auto clock = make_clock();
    machine.system_time += 20'000'000;
    EXPECT_EQ(clock.Clock(), start);
    machine.system_time += 1;
    EXPECT_EQ(clock.Clock(), start + 20'000'001);
}

TEST_F(NrosPrimitives, UnequalReadingsAreReportedAndTheThirdIsTaken) {
    machine.step = 100;
    testing::internal::CaptureStdout();
    auto clock = make_clock();
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "Get_Base_Time unsuccessful\nGet_Base_Time unsuccessful\n");
    machine.step = 0;
    EXPECT_EQ(clock.Clock(), start + 500);
}

TEST_F(NrosPrimitives, AScreenThatNobodyReadsDoesNotStopTheClock) {
    const auto read_with_a_full_pipe = [&] {
        std::array<int, 2> ends{};
        if (::pipe(ends.data()) != 0) std::_Exit(2);
        ::fcntl(ends[1], F_SETFL, O_NONBLOCK);
        while (::write(ends[1], "x", 1) == 1) {
        }
        ::fcntl(ends[1], F_SETFL, 0);
        ::dup2(ends[1], STDOUT_FILENO);
        machine.step = 100;
        ::alarm(10);
        make_clock();
        std::_Exit(0);
    };
    EXPECT_EXIT(read_with_a_full_pipe(), testing::ExitedWithCode(0), "");
}

TEST_F(NrosPrimitives, ATimeOutOfRange) {
    constexpr std::int64_t millisecond = 1'000'000;
    machine.system_time = std::numeric_limits<std::int64_t>::max() - 5 * millisecond;
    auto clock = make_clock();
    pass(1);
    EXPECT_EQ(clock.Clock(), machine.system_time);
    machine.counter += 10 * millisecond;
    EXPECT_THROW(clock.Clock(), errors::RANGE_ERROR);
}
