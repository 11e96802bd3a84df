// The result of waiting for room in a send queue.
#pragma once

#include <cstdint>

namespace dcsp_stream_queuedmsg {

enum class Room : std::uint8_t {
    free,
    full,  // still full when the time has expired
    ended, // nothing will be sent any more
};

} // namespace dcsp_stream_queuedmsg
