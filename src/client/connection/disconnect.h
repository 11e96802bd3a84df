// Ends a connection to a kernel, and handles the loss of one.
//
// `Disconnect` ends a connection for good. `FreeConnect` ends one that is to be restored, with the same kernel or with another
// one. If the connection is lost because of the kernel or the network, the process ends, too. But if the process is allowed to
// be offline, it continues, and the watchdog restores the connection.
#pragma once

#include <cstdint>

#include "messages/stream/queued_message_stream.h"
#include "streams/core/input_stream.h"

namespace client {

// Tells the kernel that this process disconnects. With `wait`, waits a second, so that the kernel has time to receive the
// message.
void Send_Disconnect(std::int32_t header_word_2, std::uint8_t slot, bool wait);

// Ends the connection so that it can be restored. Returns whether the slot now waits for a reconnection. `connection_number` 0
// means the present connection; nothing happens if the number is that of an earlier connection. The kernel is told, unless the
// stream is lost.
bool FreeConnect(std::uint8_t slot, std::int32_t connection_number, bool stream_lost);

// Whether the kernel is told about the end of the connection, and whether the process then waits a second for the kernel to
// receive the message.
enum class Farewell : std::uint8_t { none, send, send_and_wait };

// Ends the connection for good. The slot does not wait for a reconnection afterwards.
void Disconnect(std::uint8_t slot, Farewell farewell, const t3inputstream::CT3INPUTSTREAMEXCEPTION* reason = nullptr);

// A stream calls this when it has ended, on its own thread. The reason may be null.
void On_Stream_Disconnected(const dcsp_stream_queuedmsg::CDCSP_STREAM_QUEUEDMSG& stream,
                            const t3inputstream::CT3INPUTSTREAMEXCEPTION* reason);

} // namespace client
