#include "foundation/clocks/base_clock.h"

#include <chrono>

#include "base/checked.h"
#include "platform/clock.h"
#include "platform/terminal/impatient_output.h"
#include "platform/terminal/terminal.h"

namespace nros_primitives {

namespace {

constexpr std::int64_t resync_period = 60'000'000'000;
constexpr std::int64_t largest_drift = 20'000'000;

BaseClock& process_clock() {
    static BaseClock clock(&platform::steady_clock, &platform::coarse_wall_clock);
    return clock;
}

} // namespace

BaseClock::BaseClock(Source counter, Source system_time) : counter_(counter), system_time_(system_time) { Get_Base_Time(); }

void BaseClock::Get_Base_Time() {
    constexpr int most_samples = 3;
    for (int sample = 1;; ++sample) {
        base_clock_ = system_time_();
        base_ticks_ = counter_();
        // If the system time is the same before and after the reading of the counter, both belong to the same step of the
        // system time.
        if (system_time_() == base_clock_ || sample == most_samples) return;
        // All threads that need the time wait for this thread, so it never waits for the reader of the screen. This line does
        // not go through the console hub, because the hub reads the clock, too.
        platform::ImpatientOutput(platform::standard_output, std::chrono::milliseconds(0))
            .write("Get_Base_Time unsuccessful\n");
    }
}

std::int64_t BaseClock::Clock() {
    const std::int64_t now = counter_();
    std::int64_t elapsed = now - base_ticks_;
    const std::int64_t drift = checked::subtract(checked::subtract(system_time_(), base_clock_), elapsed);
    if (drift > largest_drift || drift < -largest_drift || elapsed > next_resync_) {
        Get_Base_Time();
        elapsed = now - base_ticks_;
        next_resync_ = elapsed + resync_period;
    }
    return checked::add(base_clock_, elapsed);
}

void Initialize() { process_clock(); }

std::int64_t Clock() { return process_clock().Clock(); }

} // namespace nros_primitives
