// The end of a handle.
#pragma once

#include <cstdint>

#include "quillon/worker/connection.h"

namespace utility {

// On the thread of the handle's connection. With a database transaction, whatever works in it ends, too, and what was not
// committed is taken back. A handle that works in one stays registered until then, but has no statement any more. Whoever shows
// a table that the handle has changed is refreshed.
//
// `is_traced` is false for a handle that an executor has opened for its own request.
void Close_Transaction(WorkerConnection& worker, std::int32_t handle_id, bool is_traced);

} // namespace utility
