// Tick counts in milliseconds and the time between them, for timeouts. A tick count has 32 bits and starts again from 0 after
// 49.7 days.
#pragma once

#include <cstdint>

namespace nrlrduration::utils {

// Returns the milliseconds since the system started (32 bits).
std::int64_t Tick_Count();

// Returns the milliseconds from one tick count to another, also if the count has started again from 0 in between. The result is
// negative if `to` is the earlier one, or if more than 24.8 days are between them. Throws a range error for a number that
// cannot be a tick count.
std::int64_t Elapsed(std::int64_t from, std::int64_t to);

} // namespace nrlrduration::utils
