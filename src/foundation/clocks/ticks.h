// Millisecond tick counts and the time between them, for time-outs. The count has 32 bits and starts again from 0 after 49.7
// days.
#pragma once

#include <cstdint>

namespace nrlrduration::utils {

// Milliseconds since the system started.
std::int64_t Tick_Count();

// The milliseconds between two tick counts, across a new start of the count, too. Negative when `to` was taken first, or after
// more than 24.8 days. A range error for what is no tick count.
std::int64_t Elapsed(std::int64_t from, std::int64_t to);

} // namespace nrlrduration::utils
