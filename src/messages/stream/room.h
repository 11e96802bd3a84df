// What a sender can learn about the send queue.
#pragma once

#include <atomic>
#include <cstdint>
#include <limits>
#include <memory>

namespace dcsp_stream_queuedmsg {

// The result of waiting for room.
enum class Room : std::uint8_t {
    free,
    full,  // still full when the time has expired
    ended, // nothing will be sent any more
};

// A reading of `rt_util::Now()`. It is `not_yet` until the time has come, and for ever if the connection ends before.
using TimeToCome = std::shared_ptr<const std::atomic<std::int64_t>>;
inline constexpr std::int64_t not_yet = std::numeric_limits<std::int64_t>::max();

} // namespace dcsp_stream_queuedmsg
