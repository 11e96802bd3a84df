// Requests on their way to a connection of a database, which may have none to give at the moment.
//
// Such a request waits in a line and is tried again every second, as often as the start option /KS says (10 times without it);
// then it is refused. Others of the same kind stand behind it. Meanwhile every other request is served, above all the one that
// closes a connection.
//
// On the message-processing thread alone.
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

// The request is on its way to a worker after that, waits, or has been refused; the caller has it no more.
void Queue_To_Database(TCONNECTIONWISH wish, std::unique_ptr<TMSGQUEUEEL>& request);

// What happens every second while somebody waits.
void Try_Waiting_Requests();

// From now on who waits also gets a try, which does not count, when a new connection has opened. Otherwise the connections
// that a burst has opened could close again before the next second, and so every second.
void Try_At_Each_Opening();

// Refuses the requests that still wait although their client's transaction has ended: they would open what nobody closes any
// more. False when there is none.
bool Withdraw_Waiting(std::int32_t TransactId);

// Answers a request that is not going to any worker; the caller has it no more.
void Turn_Down(std::unique_ptr<TMSGQUEUEEL>& request, const Refusal& refusal);

// Takes a step with a request, which may hand it on. What the step raises is logged, and costs this request alone: it is
// refused with `OTHER_ERROR` unless it has gone.
void Take_Guarded(std::unique_ptr<TMSGQUEUEEL>& request, const std::function<void(std::unique_ptr<TMSGQUEUEEL>&)>& step);

} // namespace utility
