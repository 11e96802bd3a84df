#include "quillon/worker/next_request.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "quillon/nrstruct_sql/connection.h"

namespace utility {

namespace {

using Request = std::unique_ptr<TMSGQUEUEEL>;

// --- call these functions under the database's lock

// Whether the connection can execute the requests of others. A closed one would take them all and refuse them if its database
// does not answer. One with locked tables cannot use any other tables.
bool may_take(const TCONDETAIL& con) {
    const TCONNECTSTATE state = con.state;
    return con.Task_NTC && (state == TCONNECTSTATE::AVAIL || state == TCONNECTSTATE::NORMAL) &&
           !nrstruct_sql::Is_Not_Open(con) && !con.lock_holder;
}

Request take_own(TCONDETAIL& con) {
    Request request = con.MsgQueue.Get(0);
    if (request) Request_Taken(con, *request);
    return request;
}

// Returns when the first of these requests has arrived; `never` if there is none.
constexpr std::int64_t never = std::numeric_limits<std::int64_t>::max();
std::int64_t arrival_of_first(const TCONDETAIL& con, const auto& is_wanted) {
    std::int64_t arrival = never;
    con.MsgQueue.contains([&](const TMSGQUEUEEL& request) {
        const bool is_found = is_wanted(request);
        if (is_found) arrival = request.arrival;
        return is_found;
    });
    return arrival;
}

// Takes the request of the pool that has waited for the longest time.
Request take_from_pool(TCONDETAIL& con) {
    const auto database = con.database->definition.get();
    if (!may_take(con) || database->parameters.OFF) return nullptr;
    // The closing of an ended handle waits behind its opening, so both stay. And only the connections that are still logged in
    // at the old place can execute what was sent before the database has moved.
    const auto can_move = [&](const TMSGQUEUEEL& request) {
        return request.any_connection && !(request.opening && request.opening->has_ended) &&
               Is_Same_Place(*request.database, *database);
    };
    TCONDETAIL* from = nullptr;
    std::int64_t earliest = never;
    con.database->connects.Iterate([&](const CLOGCONNECT& element) {
        TCONDETAIL& other = *element.Det;
        if (other.movable == 0 || !other.Task_NTC || other.IsBrowseConn != con.IsBrowseConn) return;
        const std::int64_t arrival = arrival_of_first(other, can_move);
        if (arrival >= earliest) return;
        earliest = arrival;
        from = &other;
    });
    if (!from) return nullptr;
    Request request = from->MsgQueue.take_first(can_move);
    if (!request) return take_from_pool(con); // the other worker has just taken it
    Request_Taken(*from, *request);
    if (const auto opening = std::ranges::find(from->openings, request->opening); opening != from->openings.end()) {
        con.openings.push_back(std::move(*opening));
        from->openings.erase(opening);
    }
    con.creation_text = request->fields().Comment;
    Note_Queued(con);
    return request;
}

} // namespace

Request Next_Request(TCONDETAIL& con, std::int32_t timeout) {
    {
        // A request gets its connection under the same lock. So this function finds the request, or the request finds the idle
        // connection.
        const synchro::Guard guard(con.database->lock);
        if (Request own = take_own(con)) return own;
        if (Request other = take_from_pool(con)) return other;
        Note_Idle(con);
    }
    Request own = con.MsgQueue.Get(timeout);
    const synchro::Guard guard(con.database->lock);
    con.is_idle = false;
    if (!own) return take_own(con); // the thread may be busy with its connection now, and one may just have come
    Request_Taken(con, *own);
    return own;
}

} // namespace utility
