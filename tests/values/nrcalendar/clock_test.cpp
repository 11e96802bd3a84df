#include "values/nrcalendar/clock.h"

#include <gtest/gtest.h>

#include <limits>

using namespace nrcalendar;

TEST(Clock, ComparesInWholeMilliseconds) {
    EXPECT_TRUE(Equal(1.0004, 1.0));
    EXPECT_FALSE(Equal(1.0005, 1.0));
    EXPECT_FALSE(Equal(-1.0005, -1.0));
    EXPECT_FALSE(Less(1.0, 1.0004));
    EXPECT_FALSE(Greater(1.0004, 1.0));
    EXPECT_EQ(Min(1.0003, 1.0), 1.0003);
    EXPECT_EQ(Max(1.0003, 1.0), 1.0);
    EXPECT_EQ(Clamp(5.0, 6.0, 4.0), 6.0);
    EXPECT_EQ(Clamp(5.0, 1.0, 4.0), 4.0);
}

TEST(Clock, DifferencesRoundOrFail) {
    EXPECT_EQ(Diff_Seconds(2.5, 0.0), 3);
    EXPECT_EQ(Diff_Seconds(0.0, 2.5), -3);
    EXPECT_EQ(Round_Seconds(2'147'483'647.4), 2'147'483'647);
    EXPECT_THROW(Round_Seconds(2'147'483'647.5), errors::RANGE_ERROR);
    EXPECT_EQ(Diff_Duration(1.5, 0.25), std::chrono::milliseconds(1250));
    EXPECT_THROW(Diff_Duration(1e10, 0.0), TIME_ERROR);
    EXPECT_EQ(Add_Duration(10.0, std::chrono::milliseconds(-250)), 9.75);
}

TEST(Clock, IntervalsHaveParts) {
    EXPECT_EQ(Interval_Of({.days = 1, .hours = -1, .minutes = 2, .seconds = 3, .milliseconds = 500}), 82'923.5);
    EXPECT_THROW(Interval_Of({.days = 24'856}), errors::RANGE_ERROR);
    EXPECT_EQ(Split_Interval(-93'784.25), (IntervalParts{1, 2, 3, 4, 250}));
    EXPECT_EQ(Split_Interval(1.9996), (IntervalParts{.seconds = 1, .milliseconds = 1000}));
    EXPECT_EQ(Split_Interval(2'147'483'648.0), IntervalParts{});
}

namespace {

// Checks how far `Clock` is ahead of `Raw_Clock`, as exactly as separate readings allow.
::testing::AssertionResult is_ahead_by(TINTERVAL expected) {
    const TTIME before = Raw_Clock();
    const TTIME shown = Clock() - expected;
    const TTIME after = Raw_Clock();
    constexpr double margin = 0.0025;
    if (shown > before - margin && shown < after + margin) return ::testing::AssertionSuccess();
    return ::testing::AssertionFailure() << "ahead by " << shown + expected - before;
}

} // namespace

TEST(Clock, FollowsTheKernelAndComesBack) {
    EXPECT_TRUE(is_ahead_by(0.0));
    EXPECT_NEAR(Raw_Clock() + seconds_from_1970, static_cast<double>(std::time(nullptr)), 5.0);

    Set_Clock(Raw_Clock() + 5400);
    EXPECT_TRUE(is_ahead_by(5400));
    for (const double no_time :
         {0.0, std::numeric_limits<double>::quiet_NaN(), std::numeric_limits<double>::infinity(), 1e306}) {
        Set_Clock(no_time);
        EXPECT_TRUE(is_ahead_by(5400)) << no_time;
    }

    for (int i = 0; i < 1000; ++i) Slew_Clock();
    EXPECT_TRUE(is_ahead_by(5399));
    Set_Clock(Raw_Clock() - 0.0105);
    for (int i = 0; i < 20; ++i) Slew_Clock();
    EXPECT_TRUE(is_ahead_by(0.0));
}
