// The trace of messages that the start option "/DP" switches on. It shows sent messages, and those that came at their receipt,
// at their processing or at both.
#pragma once

#include "messages/m-info/info.h"

namespace client {

using m::info::TMSGDIRECTION;

// `packed`: the message goes to another process.
void Trace_Message(const m::CMESSAGE& message, TMSGDIRECTION direction, bool packed = false);

} // namespace client
