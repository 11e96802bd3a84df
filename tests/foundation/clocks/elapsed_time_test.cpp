#include "foundation/clocks/elapsed_time.h"

#include <gtest/gtest.h>

#include "base/errors.h"
#include "foundation/clocks/ticks.h"

using nrlrduration::utils::Elapsed;
using nrlrduration::utils::Tick_Count;

TEST(RtUtil, SecondsSince) {
    const std::int64_t now = rt_util::Now();
    EXPECT_NEAR(rt_util::Seconds_Since(now - 1'500'000'000), 1.5, 0.4);
    EXPECT_LT(rt_util::Seconds_Since(now + 3'600'000'000'000), -3599);
}

TEST(NrlrDuration, ElapsedAcrossTheStartOfTheCount) {
    EXPECT_EQ(Elapsed(4'294'967'290, 5), 11);
    EXPECT_EQ(Elapsed(5, 4'294'967'290), -11);
    EXPECT_EQ(Elapsed(0, 2'147'483'648), -2'147'483'648);
    EXPECT_THROW(Elapsed(-1, 5), errors::RANGE_ERROR);
    EXPECT_THROW(Elapsed(5, 4'294'967'296), errors::RANGE_ERROR);
}

TEST(NrlrDuration, TicksAreMilliseconds) {
    const std::int64_t from = Tick_Count();
    const std::int64_t start = rt_util::Now();
    while (rt_util::Now() - start < 20'000'000) {
    }
    const std::int64_t elapsed = Elapsed(from, Tick_Count());
    EXPECT_GE(elapsed, 20);
    EXPECT_LT(elapsed, 2000);
}
