// Switches debug categories on and off when a message asks for it: "+DBG.SOCKET -DBG.PERIODIC_ACTIONS.*".
#pragma once

#include "messages/m/commands.h"

namespace client {

// Each word of the message's text is a pattern for the names of categories. "-" before the pattern switches them off; "+" or no
// sign switches them on.
void On_Set_Debug_Info(const m::CSETDEBUGINFO& message);

} // namespace client
