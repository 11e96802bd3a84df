// Handles the messages by which the kernel defines structures. A structure lists the columns of a table.
#pragma once

#include "messages/m-d/structures.h"

namespace utility {

// The message defines a new structure, or changes a known one. For the tables with this structure, the positions of the columns
// are determined again. The browsers of all tables are refreshed. Only the message-processing thread calls this.
void Handle_Struct_Msg(const m::d::CSTRUCTMSG& message);

} // namespace utility
