#include "foundation/clocks/elapsed_time.h"

#include "platform/clock.h"

namespace rt_util {

std::int64_t Now() { return platform::steady_clock(); }

double Seconds_Since(std::int64_t reading) { return static_cast<double>(static_cast<long double>(Now() - reading) * 1.0e-9L); }

} // namespace rt_util
