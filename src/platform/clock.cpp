#include "platform/clock.h"

#include <ctime>

namespace platform {

namespace {

std::int64_t read_clock(clockid_t clock) {
    timespec time{};
    clock_gettime(clock, &time);
    return std::int64_t{time.tv_sec} * 1'000'000'000 + time.tv_nsec;
}

} // namespace

std::int64_t steady_clock() { return read_clock(CLOCK_MONOTONIC); }

std::int64_t coarse_wall_clock() { return read_clock(CLOCK_REALTIME_COARSE); }

} // namespace platform
