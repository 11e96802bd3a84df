// Reports connections in whose queue too many requests wait. The start option /DBD sets the limit; without it, nothing is
// reported.
#pragma once

#include <atomic>

#include "quillon/state/worker_record.h"

namespace utility {

// True when there is a limit and the kernel has sent all definitions.
inline std::atomic<bool> Performance_Log_On = false;

// Call this before a request is queued. The request is queued in any case. Only a connection that is busy outside of database
// transactions is reported.
void Check_Queue_Length(const TCONDETAIL& con);
// Does the same before a request on a handle is queued. A connection of a configured database is reported only while `DEBUG` is
// on for that database.
void Check_Trans_Queue_Length(const TCONDETAIL& con);

} // namespace utility
