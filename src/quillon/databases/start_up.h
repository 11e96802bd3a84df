// Handles the first messages of the kernel, with which the process begins its work.
#pragma once

#include "messages/m-o/notices.h"
#include "messages/m/connection.h"

namespace utility {

// The kernel has accepted the process, at the start or after the connection to the kernel was lost. The process asks for all
// definitions, opens its text log, and stores whether it is the hot process. If the kernel has reported an error instead, the
// process ends.
void Handle_Ans_Connect(const m::CANSCONNECT& message);

// The kernel has sent all definitions. Opens the performance variable. The first time it also opens the permanent connections
// of all databases, starts the periodic delete, the watchdog and the sampling, and waits a little for those connections.
void On_It_Is_All(const m::o::CITISALLMSG& message);

} // namespace utility
