// Passes a message to its handlers.
#pragma once

#include <cstdint>

#include "client/dispatch/channel.h"

namespace client {

// The debug category "DBG.MSG_HANDLER_COUNT", which is registered when the client starts.
inline std::int32_t Handler_Count_Category = 0;

// Passes a message that belongs to no open transaction to its handlers and to the receivers within the client. Returns false if
// there are none. `option` is passed to the channel handlers.
bool Dispatch(const unicom::Channel_Message& element, std::int32_t option = 0);

// Passes a message of an open transaction (kinds 4 to 9) to the context that takes part in the transaction.
void Process_Trans_Message(const m::CMESSAGE& message);

} // namespace client
