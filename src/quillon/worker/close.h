// Closes a handle that a client has opened.
#pragma once

#include <cstdint>

#include "quillon/worker/connection.h"

namespace utility {

// Call this on the thread of the handle's connection; another connection may already have a handle with the same id. If the
// handle is a database transaction, all handles that work in it are closed, too, and changes that were not committed are rolled
// back. Browsers that show a table which the handle has changed are refreshed.
//
// `is_traced` is false for a handle that an executor has opened for its own request.
void Close_Transaction(WorkerConnection& worker, std::int32_t handle_id, bool is_traced);

} // namespace utility
