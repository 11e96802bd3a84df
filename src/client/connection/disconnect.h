// The ends of a connection to a kernel.
//
// The process itself ends one in order (`Disconnect`), or only to have it restored, here or with another kernel
// (`FreeConnect`). When the kernel or the network ends it, the process ends too, unless it may be offline: then the watchdog
// restores it.
#pragma once

#include <cstdint>

#include "messages/stream/queued_message_stream.h"
#include "streams/core/input_stream.h"

namespace client {

// Tells the kernel that this process goes. With `wait` it has a second to take that in.
void Send_Disconnect(std::int32_t header_word_2, std::uint8_t slot, bool wait);

// Leaves the slot waiting for a reconnection, and says whether it does. `connection_number` 0 is the present connection; one
// that is replaced is left alone. A kernel that can still hear it is told.
bool FreeConnect(std::uint8_t slot, std::int32_t connection_number, bool stream_lost);

// What the kernel hears of the end: nothing, or the notice, with a second to take it in.
enum class Farewell : std::uint8_t { none, send, send_and_wait };

// The slot is not connected afterwards, and does not wait for that either.
void Disconnect(std::uint8_t slot, Farewell farewell, const t3inputstream::CT3INPUTSTREAMEXCEPTION* reason = nullptr);

// What a stream reports at its end, on its own thread. The reason may be null.
void On_Stream_Disconnected(const dcsp_stream_queuedmsg::CDCSP_STREAM_QUEUEDMSG& stream,
                            const t3inputstream::CT3INPUTSTREAMEXCEPTION* reason);

} // namespace client
