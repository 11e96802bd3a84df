// Hands one message to everybody who wants it.
#pragma once

#include <cstdint>

#include "client/dispatch/channel.h"

namespace client {

// "DBG.MSG_HANDLER_COUNT", registered when the client starts.
inline std::int32_t Handler_Count_Category = 0;

// A message that belongs to no open transaction: to its handlers and the receivers within the client. False when nobody took
// it. `option` is for the handlers of channels.
bool Dispatch(const unicom::Channel_Message& element, std::int32_t option = 0);

// A message of an open transaction (kinds 4 to 9): to the context that takes part in it.
void Process_Trans_Message(const m::CMESSAGE& message);

} // namespace client
