// Handles the messages by which the kernel defines databases.
#pragma once

#include <atomic>

#include "messages/m-d/database.h"

namespace utility {

// Whether the kernel has sent all definitions. No permanent connection is opened before that.
inline std::atomic<bool> Definitions_Complete = false;

// The message defines a new database, or changes the definition of a known one. Existing connections take over the new settings
// with their next request. A database that is new, or was switched off, gets its permanent connections.
void On_Db_Connect_Def(const m::d::CDB_CONNECTDEFMSG& message);

} // namespace utility
