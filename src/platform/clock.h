// The machine's clocks.
#pragma once

#include <cstdint>

namespace platform {

// Nanoseconds on the clock that never jumps; its zero is of no meaning.
std::int64_t steady_clock();

// Nanoseconds since 1970-01-01 00:00:00 UTC, in steps of a few milliseconds: readings that follow each other closely are equal.
std::int64_t coarse_wall_clock();

} // namespace platform
