// The message trace, which the start option "/DP" switches on. It shows sent messages, and it shows received messages when they
// arrive, when they are processed, or both times.
#pragma once

#include "messages/m-info/info.h"

namespace client {

using m::info::TMSGDIRECTION;

// `packed`: the message goes to another process.
void Trace_Message(const m::CMESSAGE& message, TMSGDIRECTION direction, bool packed = false);

} // namespace client
