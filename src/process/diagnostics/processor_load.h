// Measures how much processor time this process has used since the last measurement.
#pragma once

#include <cstdint>

namespace cpuload {

class Meter {
public:
    explicit constexpr Meter(std::int64_t now) : last_time_(now) {}

    // Returns whole percent, 0 to 100. `cpu_seconds` is the total processor time of the process, divided by the number of
    // processors. `now` is a time in nanoseconds. If the last call was less than 5 ms ago, its result is returned again. Throws
    // a range error if the process has used more than 214,748 seconds between two calls.
    std::int32_t measure(double cpu_seconds, std::int64_t now);

private:
    double last_cpu_ = 0.0;
    std::int64_t last_time_;
    std::int32_t last_load_ = 0;
};

// Called at the start of the program. The first measurement begins here.
void Initialize();

// The load of this process since the last call. Only one thread may call this.
std::int32_t Measure();

} // namespace cpuload
