// With the start option /DBSH only the active process has sessions in the databases.
#pragma once

#include "quillon/worker/connection.h"

namespace utility {

// On the connection's thread, which stays here until the process is active again and has tried to open the connection anew.
// What was not committed is lost, unless it has been reported as done. Does nothing when the process is active already.
void Go_Standby(WorkerConnection& worker);

} // namespace utility
