// The clocks of the computer.
#pragma once

#include <cstdint>

namespace platform {

// Nanoseconds on a clock that is never set and never jumps. Only differences between two readings have a meaning.
std::int64_t steady_clock();

// Nanoseconds since 1970-01-01 00:00:00 UTC. The clock advances in steps of a few milliseconds, so two readings shortly after
// each other can be equal.
std::int64_t coarse_wall_clock();

} // namespace platform
