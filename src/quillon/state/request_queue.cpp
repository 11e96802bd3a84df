#include "quillon/state/request_queue.h"

#include <algorithm>
#include <utility>

#include "foundation/clocks/elapsed_time.h"
#include "quillon/nrstruct_sql/connection.h"
#include "quillon/state/connection_state.h"
#include "quillon/state/queued_request.h"
#include "quillon/state/worker_record.h"

namespace utility {

namespace {

constexpr std::int64_t millisecond = 1'000'000; // in readings of the clock

bool is_long_ago(std::int64_t time) { return rt_util::Now() - time >= hanging_time.load().count() * millisecond; }

// Whether the connection can execute the requests of others. A closed one would take them all and refuse them if its database
// does not answer. One with locked tables cannot use any other tables.
bool can_help(const TCONDETAIL& con, const TDBDEFINITION& database) {
    const TCONNECTSTATE state = con.state;
    return con.Task_NTC && (state == TCONNECTSTATE::AVAIL || state == TCONNECTSTATE::NORMAL) && !database.parameters.OFF &&
           !nrstruct_sql::Is_Not_Open(con) && !con.lock_holder.load();
}

} // namespace

RequestQueue::RequestQueue(TCONDETAIL& con) : con_(con) {
    synchro::Create_Event(event_, synchro::EventState::NOT_SIGNALLED, synchro::EventReset::AUTOMATIC);
}

RequestQueue::~RequestQueue() = default;

bool RequestQueue::put(Request& request) {
    if (!request->database) request->database = con_.database->definition.get();
    const synchro::Guard guard(con_.database->lock);
    // The connection may have ended after it was chosen for the request.
    if (con_.state == TCONNECTSTATE::ZOMBIE) return false;
    request->queued = rt_util::Now();
    if (is_idle()) {
        request->any_connection = false; // the worker takes it at once, and a new one must have work to become available
        busy_since_ = request->queued;
    }
    if (request->any_connection) ++movable_;
    waiting_.push_back(std::move(request));
    peak_ = std::max(peak_, length());
    Note_Queued(con_);
    return true;
}

void RequestQueue::wake() { synchro::Set_Event(event_); }

RequestQueue::Request RequestQueue::next(std::int32_t timeout) {
    const std::int64_t end = rt_util::Now() + timeout * millisecond;
    for (;;) {
        std::int64_t left = 0;
        {
            const synchro::Guard guard(con_.database->lock);
            busy_since_ = rt_util::Now();
            if (Request request = take()) {
                if (request->known.opens_handle) opening_request_ = request.get();
                return request;
            }
            Note_Idle(con_);
            left = end - busy_since_;
            if (left <= 0 || con_.state == TCONNECTSTATE::ZOMBIE) return nullptr;
            busy_since_ = 0;
        }
        // The event can be left over from a request that was taken before its sender has called `wake`.
        synchro::Wait_Event(event_, static_cast<std::int32_t>((left + millisecond - 1) / millisecond));
    }
}

// Takes the first request of this queue. If there is none, this takes the one of the pool that has waited for the longest time.
//
// A request that has waited for a long time behind a hanging one also comes before those of this queue, but only if it was
// queued earlier than all of them: one of them may close a handle whose id this request uses again. Do not prefer the oldest
// request in more cases than this: when clients give up because of an overload, that would be the next one to be given up.
RequestQueue::Request RequestQueue::take() {
    RequestQueue* from = waiting_.empty() ? nullptr : this;
    auto found = waiting_.begin();
    const auto database = con_.database->definition.get();
    // Only the connections that are still logged in at the old place can execute what was sent before the database has moved.
    const auto can_move = [&](const Request& request) {
        return request->any_connection && Is_Same_Place(*request->database, *database);
    };
    const auto look_at = [&](const CLOGCONNECT& element) {
        const TCONDETAIL& con = *element.Det;
        RequestQueue& other = element.Det->queue;
        if (other.movable_ == 0 || &other == this || !con.Task_NTC || con.IsBrowseConn != con_.IsBrowseConn) return;
        if (!waiting_.empty() && !other.is_hanging()) return;
        const auto first = std::ranges::find_if(other.waiting_, can_move);
        if (first == other.waiting_.end() || (from && (*first)->queued >= (*found)->queued)) return;
        if (!waiting_.empty() && !is_long_ago((*first)->queued)) return;
        from = &other;
        found = first;
    };
    if (can_help(con_, *database)) con_.database->connects.Iterate(look_at);
    if (!from) return nullptr;
    Request request = std::move(*found);
    from->waiting_.erase(found);
    if (request->any_connection) --from->movable_;
    if (from != this) con_.creation_text = request->fields().Comment;
    Note_Queued(con_);
    return request;
}

void RequestQueue::done(const TMSGQUEUEEL& request) {
    if (!request.known.opens_handle) return;
    const synchro::Guard guard(con_.database->lock);
    opening_request_ = nullptr;
}

std::vector<std::int32_t> RequestQueue::end_openings(const std::function<bool(const TMSGQUEUEEL&)>& is_wanted,
                                                     std::vector<Request>& withdrawn) {
    std::vector<std::int32_t> ended;
    const auto end = [&](TMSGQUEUEEL& request) {
        if (!request.known.opens_handle || !is_wanted(request) || request.has_ended.exchange(true)) return false;
        ended.push_back(request.fields().TransactId);
        return true;
    };
    const synchro::Guard guard(con_.database->lock);
    if (opening_request_) end(*opening_request_);
    for (auto place = waiting_.begin(); place != waiting_.end();) {
        if (!end(**place)) {
            ++place;
            continue;
        }
        // The closing of the handle will wait behind a request that stays, so this one must not move any more.
        if (std::exchange((*place)->any_connection, false)) --movable_;
        if (ended.back() == 0) {
            ++place;
        } else {
            withdrawn.push_back(std::move(*place));
            place = waiting_.erase(place);
        }
    }
    return ended;
}

std::int32_t RequestQueue::length() const {
    const synchro::Guard guard(con_.database->lock);
    return static_cast<std::int32_t>(waiting_.size());
}

std::int32_t RequestQueue::take_peak() {
    const synchro::Guard guard(con_.database->lock);
    return std::exchange(peak_, 0);
}

bool RequestQueue::is_idle() const { return busy_since_ == 0; }

bool RequestQueue::is_hanging() const { return !is_idle() && is_long_ago(busy_since_); }

} // namespace utility
