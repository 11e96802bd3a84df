// The worker thread of a connection: it opens the connection, executes the requests in its queue, and ends together with it.
#pragma once

#include <cstdint>
#include <memory>

#include "platform/thread.h"
#include "quillon/state/worker_record.h"

namespace utility {

enum class FirstConnect : bool {
    at_once,
    by_first_request, // which is told when the connection cannot be opened
};

// Starts the thread "tdb_task"; nobody needs to wait for it. The connection must be in its database's registry before that. The
// thread removes it from there when it ends: after an idle time, or when the database is switched off.
// Requests that still wait then are answered with `QLN_OFF`.
platform::Thread Start_Worker(std::shared_ptr<TCONDETAIL> con, FirstConnect first_connect);

// For how many milliseconds the thread waits for a request before it checks its connection.
std::int32_t Wait_Time(const TCONDETAIL& con);

} // namespace utility
