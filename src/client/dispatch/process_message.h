// What becomes of a message that the process hook does not serve.
//
// Messages of open transactions go to their contexts. Others go to their handlers, then to the class-dispatch hook, then to the
// client's own services: management consoles' requests and orders to the process. The first that takes a message is the last.
#pragma once

#include <cstdint>

#include "client/dispatch/channel.h"

namespace client {

// A message that nobody takes ends with a trace, and with an abort when it has begun a transaction.
void ProcessMessage(unicom::Channel_Message& element);

// Answers a message that nobody takes or that has failed: with an abort, when its sender waits for the transaction that it has
// begun. `channel` is that of the message.
void Abort_Begun_Trans(const unicom::TCOMCHANNELHANDLE& channel, const mess32::THEADER& header);

} // namespace client
