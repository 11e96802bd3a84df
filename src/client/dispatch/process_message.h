// Processes the messages that the process hook does not handle.
//
// Messages of open transactions go to their contexts. Any other message is offered first to its handlers, then to the
// class-dispatch hook, then to the client's own services: these handle requests of management consoles and orders to the
// process. The first one that takes the message ends the search.
#pragma once

#include <cstdint>

#include "client/dispatch/channel.h"

namespace client {

// If nobody takes the message, a trace line is written. If that message has begun a transaction, the transaction is aborted.
void ProcessMessage(unicom::Channel_Message& element);

// Call this for a message that nobody has taken or whose handling has failed. If the message has begun a transaction and its
// sender waits for an answer, the sender gets an abort. `channel` is the channel on which the message has arrived.
void Abort_Begun_Trans(const unicom::TCOMCHANNELHANDLE& channel, const mess32::THEADER& header);

} // namespace client
