// Reports of requests that wait behind too many others. The start option /DBD gives the limit; without one there are none.
#pragma once

#include <atomic>

#include "quillon/state/worker_record.h"

namespace utility {

// On when the kernel has sent all definitions and there is a limit.
inline std::atomic<bool> Performance_Log_On = false;

// Before a request is queued; it is queued in any case. Only a connection that is busy outside database transactions is
// reported.
void Check_Queue_Length(const TCONDETAIL& worker);
// The same for the connection of a handle: only while the database's `DEBUG` is on.
void Check_Trans_Queue_Length(const TCONDETAIL& worker);

} // namespace utility
