// What a sender finds when it waits for room in a send queue.
#pragma once

#include <cstdint>

namespace dcsp_stream_queuedmsg {

enum class Room : std::uint8_t {
    free,
    full,  // still, at the end of the time
    ended, // nothing will be sent any more
};

} // namespace dcsp_stream_queuedmsg
