// Measures elapsed time in seconds with the steady clock.
#pragma once

#include <cstdint>

namespace rt_util {

// A reading of the steady clock, in nanoseconds.
std::int64_t Now();

double Seconds_Since(std::int64_t reading);

} // namespace rt_util
