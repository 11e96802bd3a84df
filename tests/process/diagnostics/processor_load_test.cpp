#include "process/diagnostics/processor_load.h"

#include <gtest/gtest.h>

#include "base/errors.h"
#include "platform/process_figures.h"
#include "process/os/files_and_process.h"

TEST(CpuLoad, IsTheShareSinceTheLastMeasurement) {
    constexpr std::int64_t ms = 1'000'000;
    cpuload::Meter meter(0);
    const struct {
        double cpu_seconds;
        std::int64_t now;
        std::int32_t load;
    } steps[]{
        {0.25, 1000 * ms, 25},  {0.30, 1004 * ms, 25}, // too soon for a new figure
        {0.30, 2004 * ms, 0},                          // the time used in between is not counted
        {5.00, 3004 * ms, 100}, {0.00, 4004 * ms, 0},  // the system gives no figure
    };
    for (const auto& [cpu_seconds, now, load] : steps) EXPECT_EQ(meter.measure(cpu_seconds, now), load) << now;

    EXPECT_THROW(meter.measure(214'749, 5004 * ms), errors::RANGE_ERROR);
    EXPECT_EQ(meter.measure(214'749.5, 6004 * ms), 50);
}

TEST(CpuLoad, CountsTheTimeOfThisProcess) {
    cpuload::Initialize();
    while (os_services::Get_Current_Thread_Times().User_Seconds < 0.02) {
    }
    const os_services::TCPU_TIMES times = os_services::Get_Current_Process_Times();
    EXPECT_GE((times.Kernel_Seconds + times.User_Seconds) * platform::processors(), 0.019);
    EXPECT_LE(cpuload::Measure(), 100);
}
