// The base clock: the current time, from which the system's time is made.
//
// It advances with the steady clock, so that successive readings are fine-grained, and takes its date from the system time:
// anew every minute, and at once when the system time has moved away, as when somebody sets it.
#pragma once

#include <cstdint>

namespace nros_primitives {

class BaseClock {
public:
    using Source = std::int64_t (*)(); // nanoseconds

    // `counter` never jumps. `system_time` counts from 1970-01-01 00:00:00 UTC and has steps so coarse that readings right
    // after each other are equal.
    BaseClock(Source counter, Source system_time);

    // Nanoseconds since 1970-01-01 00:00:00 UTC. A range error beyond 292 years from there. Callers take turns: there is no
    // lock.
    std::int64_t Clock();

    // Pairs the two clocks anew.
    void Get_Base_Time();

private:
    Source counter_;
    Source system_time_;
    std::int64_t base_ticks_ = 0;
    std::int64_t base_clock_ = 0;
    std::int64_t next_resync_ = 0; // nanoseconds after the base
};

// Takes the first base of the process's clock, at start.
void Initialize();

// The process's clock. Callers take turns.
std::int64_t Clock();

} // namespace nros_primitives
