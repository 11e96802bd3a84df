// Where the rest of the program joins the client's message processing. Each place may be empty, and may be filled at any time.
#pragma once

#include <atomic>
#include <cstdint>

#include "client/dispatch/channel.h"

namespace client {

// Gets every message first, on the message-processing thread. It keeps a message by moving it out; for one that it does not
// serve it calls `ProcessMessage`.
inline std::atomic<void (*)(unicom::Channel_Message& element)> Process_Hook = nullptr;

// Gets what no handler has taken; True when it has handled the message.
inline std::atomic<bool (*)(const m::CMESSAGE& message)> Class_Dispatch_Hook = nullptr;

// Ends the process in order. Without one it ends at once.
inline std::atomic<void (*)(std::int32_t exit_code)> Exit_Callback = nullptr;

} // namespace client
