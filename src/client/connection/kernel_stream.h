// The message stream to a kernel: what a connection slot says becomes a connection.
#pragma once

#include <cstdint>

#include "client/connection/connection_slot.h"
#include "platform/clock.h"
#include "streams/connection/transport.h"

namespace client {

using ipc::TCONNECTRESULT;

// The numbers that connections get, from 1.
std::int32_t next_connection_number();

// Connects to the kernel whose addresses the slot holds, once, and waits for it. Then the slot is connected under that number,
// and what the stream receives goes to `On_Stream_Message`; otherwise its state stays. Its lock must be held.
TCONNECTRESULT Open_Stream(TCONNECTIONSLOT& slot, std::int32_t connection_number);

// The first message on a new stream: asks the kernel to take this process as its client.
void Send_Connect_Request(TCONNECTIONSLOT& slot);

// The clock on which a stream notes when the kernel was last heard, in milliseconds.
inline std::int64_t receive_tick() { return platform::steady_clock() / 1'000'000; }

} // namespace client
