// Opens the message stream to the kernel that a connection slot describes.
#pragma once

#include <chrono>
#include <cstdint>

#include "client/connection/connection_slot.h"
#include "platform/clock.h"
#include "streams/connection/transport.h"

namespace client {

using ipc::TCONNECTRESULT;

// How long a new connection waits for a silent kernel or console. The watchdog waits equally long for the kernel.
std::chrono::seconds patience();

// Returns the number for the next connection. The first one is 1.
std::int32_t next_connection_number();

// Makes one attempt to connect to the kernel whose addresses are in the slot, and waits for its result. If it succeeds, the
// slot is connected and has this connection number, and `On_Stream_Message` gets the messages from the stream. If it fails, the
// state of the slot does not change. The caller must hold the slot's lock.
TCONNECTRESULT Open_Stream(TCONNECTIONSLOT& slot, std::int32_t connection_number);

// Sends the first message on a new stream. It asks the kernel to accept this process as a client. Only from then on can other
// threads send messages.
void Send_Connect_Request(TCONNECTIONSLOT& slot);

// The present time for `Note_Receive` and `Silence` of a stream, in milliseconds.
inline std::int64_t receive_tick() { return platform::steady_clock() / 1'000'000; }

} // namespace client
