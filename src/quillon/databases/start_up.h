// What the kernel's first messages start.
#pragma once

#include "messages/m-o/notices.h"
#include "messages/m/connection.h"

namespace utility {

// The kernel has accepted the process, also again after a lost connection: asks for all definitions, opens the text log of the
// process, and notes whether the process is the hot one. Ends the process when the kernel has reported an error instead.
void Handle_Ans_Connect(const m::CANSCONNECT& message);

// The kernel has sent all definitions. Opens the performance variable. The first time it also opens the permanent connections
// of all databases, starts the periodic delete, the watchdog and the sampling, and waits a little for those connections.
void On_It_Is_All(const m::o::CITISALLMSG& message);

} // namespace utility
