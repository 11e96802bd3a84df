// The time at which a wait ends.
#pragma once

#include <algorithm>
#include <chrono>
#include <climits>
#include <cstdint>
#include <optional>

namespace platform {

using Deadline = std::optional<std::chrono::steady_clock::time_point>; // without a value, the wait never ends

// The remaining time as a timeout for `poll`: -1 means no limit.
inline int milliseconds_until(const Deadline& deadline) {
    if (!deadline) return -1;
    const auto left = std::chrono::ceil<std::chrono::milliseconds>(*deadline - std::chrono::steady_clock::now());
    return static_cast<int>(std::clamp<std::int64_t>(left.count(), 0, INT_MAX));
}

} // namespace platform
