// Gives a worker its next request.
//
// Each request is put into the queue of one connection, but most of them do not have to stay there: a worker whose own queue is
// empty takes the request of its pool that has waited for the longest time. So a slow or hanging request only delays those that
// need its connection.
#pragma once

#include <cstdint>
#include <memory>

#include "quillon/state/queued_request.h"

namespace utility {

// Waits for the next request, at most `timeout` milliseconds. Returns null if none has come. Only the connection's own thread
// calls this.
std::unique_ptr<TMSGQUEUEEL> Next_Request(TCONDETAIL& con, std::int32_t timeout);

} // namespace utility
