// How much of the computer's processors this process has used since it was last asked.
#pragma once

#include <cstdint>

namespace cpuload {

class Meter {
public:
    explicit constexpr Meter(std::int64_t now) : last_time_(now) {}

    // Whole percent, 0 to 100. `cpu_seconds` is all that the process has used, as a share of all processors; `now` counts
    // nanoseconds. Less than 5 ms after the last call the result is the last one. A range error for more than 214,748 seconds
    // between two calls.
    std::int32_t measure(double cpu_seconds, std::int64_t now);

private:
    double last_cpu_ = 0.0;
    std::int64_t last_time_;
    std::int32_t last_load_ = 0;
};

// Start of the unit: the first measurement covers the time from here on.
void Initialize();

// The load of this process. One thread alone measures.
std::int32_t Measure();

} // namespace cpuload
