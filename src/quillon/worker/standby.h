// Closes a connection while this process is standby. This is for the start option /DBSH, with which only the active process has
// sessions in the databases.
#pragma once

#include "quillon/worker/connection.h"

namespace utility {

// Call this on the connection's thread. It returns when the process is active again and has tried to open the connection again.
// Changes that were not committed are lost, except those that have been answered as done. When the process is active already,
// this does nothing.
void Go_Standby(WorkerConnection& worker);

} // namespace utility
