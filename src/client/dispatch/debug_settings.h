// Switches debug categories from outside: "+DBG.SOCKET -DBG.PERIODIC_ACTIONS.*".
#pragma once

#include "messages/m/commands.h"

namespace client {

// Each word of the message's text is a pattern; "-" before it switches off, "+" or nothing on.
void On_Set_Debug_Info(const m::CSETDEBUGINFO& message);

} // namespace client
