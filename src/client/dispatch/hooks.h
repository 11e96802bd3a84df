// Hooks with which the rest of the program takes part in the client's message processing. Each hook may be null, and may be set
// at any time.
#pragma once

#include <atomic>
#include <cstdint>

#include "client/dispatch/channel.h"

namespace client {

// Called first for every message, on the message-processing thread. To keep a message, the hook moves it out of the element.
// For a message that it does not handle, it calls `ProcessMessage`.
inline std::atomic<void (*)(unicom::Channel_Message& element)> Process_Hook = nullptr;

// Called for each message that no handler has taken. Returns true if it has handled the message.
inline std::atomic<bool (*)(const m::CMESSAGE& message)> Class_Dispatch_Hook = nullptr;

// Called on the message-processing thread when the process has left or lost its kernel and goes on. Everything that this kernel
// has sent has been processed by then. The hook gets the number of the connection.
inline std::atomic<void (*)(std::int32_t connection)> Kernel_Left_Hook = nullptr;

// Ends the process in an orderly way. Without this callback, the process ends immediately.
inline std::atomic<void (*)(std::int32_t exit_code)> Exit_Callback = nullptr;

} // namespace client
