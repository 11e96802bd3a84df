// The base clock: the current time with a fine resolution. All times of the system are derived from it.
//
// Between two synchronisations, the base clock advances with the steady clock, so readings shortly after each other differ. It
// synchronises with the system time every minute, and at once when the two clocks differ too much, for example because somebody
// has set the system time.
#pragma once

#include <cstdint>

namespace nros_primitives {

class BaseClock {
public:
    using Source = std::int64_t (*)(); // nanoseconds

    // `counter` is a clock that never jumps. `system_time` counts from 1970-01-01 00:00:00 UTC. Its steps must be so coarse
    // that two readings directly after each other are usually equal.
    BaseClock(Source counter, Source system_time);

    // Returns nanoseconds since 1970-01-01 00:00:00 UTC. Throws a range error for times more than 292 years from then. There is
    // no lock, so only one thread may call this at a time.
    std::int64_t Clock();

    // Synchronises with the system time.
    void Get_Base_Time();

private:
    Source counter_;
    Source system_time_;
    std::int64_t base_ticks_ = 0;
    std::int64_t base_clock_ = 0;
    std::int64_t next_resync_ = 0; // nanoseconds after `base_ticks_`
};

// Creates the clock of the process and synchronises it. Called at start.
void Initialize();

// Returns the time of the process's clock. Only one thread may call this at a time.
std::int64_t Clock();

} // namespace nros_primitives
