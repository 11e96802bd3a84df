// Passes requests to a connection of their database, and lets them wait while no connection is available.
//
// A waiting request is tried again every second, as often as the start option /KS says (10 times without it). Then it is
// refused. Later requests of the same kind wait behind it. All other requests are served meanwhile, above all those that close
// a connection.
//
// Only the message-processing thread calls these functions.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>

#include "quillon/state/queued_request.h"

namespace utility {

// What a request needs.
struct TCONNECTIONWISH {
    std::shared_ptr<TDBDETAIL> database;
    std::int32_t dbTransId = 0;      // the database transaction that it works in; 0: none
    bool begins_transaction = false; // of that id
    std::int32_t browse_limit = 0;   // of a browser: how many connections browsers may have
};

// Afterwards, the request has been queued to a worker, waits, or has been refused. The caller no longer has it.
void Queue_To_Database(TCONNECTIONWISH wish, std::unique_ptr<TMSGQUEUEEL>& request);

// Tries the waiting requests. This is called every second while there are any.
void Try_Waiting_Requests();

// From now on, the waiting requests are also tried when a new connection has opened. Such a try does not count as one of the
// 10. Without it, the connections that a burst of requests has opened could close again before the next second, and so every
// second.
void Try_At_Each_Opening();

// Refuses the selected requests because their clients have ended. They would open handles that nobody closes any more. Returns
// false if there is none.
bool Withdraw_Waiting(const std::function<bool(const TMSGQUEUEEL&)>& has_ended);

// Refuses a request that no worker will get. The caller no longer has it.
void Turn_Down(std::unique_ptr<TMSGQUEUEEL>& request, const Refusal& refusal);

// Calls `step` with a request, which `step` may pass on. If it throws an exception, this is logged and affects only this
// request: it is refused with `OTHER_ERROR`, unless it has been passed on.
void Take_Guarded(std::unique_ptr<TMSGQUEUEEL>& request, const std::function<void(std::unique_ptr<TMSGQUEUEEL>&)>& step);

} // namespace utility
