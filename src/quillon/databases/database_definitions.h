// The databases that the kernel defines.
#pragma once

#include <atomic>

#include "messages/m-d/database.h"

namespace utility {

// The kernel has sent all definitions. Before that no connection is opened ahead.
inline std::atomic<bool> Definitions_Complete = false;

// A new database, or a new definition of a known one: its connections take over the new settings with their next requests. One
// that is new or was switched off gets its permanent connections.
void On_Db_Connect_Def(const m::d::CDB_CONNECTDEFMSG& message);

} // namespace utility
