// The structures that the kernel defines: the columns of tables.
#pragma once

#include "messages/m-d/structures.h"

namespace utility {

// A new structure, or a new definition of a known one. The tables that have it derive the positions of their columns anew, and
// whoever shows any table is refreshed. On the message-processing thread.
void Handle_Struct_Msg(const m::d::CSTRUCTMSG& message);

} // namespace utility
