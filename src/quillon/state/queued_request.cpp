#include "quillon/state/queued_request.h"

#include <algorithm>
#include <exception>
#include <utility>

#include "console/hub/hub.h"
#include "messages/core/class_registry.h"
#include "messages/m/roots.h"

namespace utility {

namespace {

const TREQUESTCLASS& class_of(const m::CMESSAGE& message) {
    const TREQUESTCLASS* const known = Find_Request(message);
    if (!known) throw errors::PROGRAM_ERROR(std::string(messages::External_Name(message)) + " is no request for a worker");
    return *known;
}

void raise_peak(std::atomic<std::int32_t>& peak, std::int32_t length) {
    std::int32_t before = peak;
    while (before < length && !peak.compare_exchange_weak(before, length)) {
    }
}

} // namespace

TREFRESHBATCH::~TREFRESHBATCH() {
    if (TransactId == 0) return;
    const client::AnswersBy by(kernel_connection);
    try {
        const Refusal success{.result = mess32::TRESULTCODE::OK};
        Send({Status_Answer<m::CTRANSSTATUS>(TransactId, success, mess32::TTRANSSTATUS::TR_SUCCESS), priority});
    } catch (const std::exception&) {
        cono::Put_Line("Error answering a table refresh: " + errors::describe_current().message, cono::Line_Kind::E);
    }
}

TMSGQUEUEEL::TMSGQUEUEEL(std::unique_ptr<m::CMESSAGE> request)
    : known(class_of(*request)), message(std::move(request)), kind(known.kind) {}

bool Queue_Silently(TCONDETAIL& con, std::unique_ptr<TMSGQUEUEEL>& request) {
    std::shared_ptr<TOPENING> opening;
    if (request->known.opens_handle)
        opening = std::make_shared<TOPENING>(request->fields().TransactId, request->kernel_connection);
    request->opening = opening;
    if (!request->database) request->database = con.database->definition.get();
    // The connection may have begun to end after it was chosen for the request.
    const synchro::Guard guard(con.database->lock);
    request->is_queued = true;
    if (con.is_idle.exchange(false)) request->any_connection = false; // the worker takes it at once
    const bool may_move = request->any_connection;
    if (!con.MsgQueue.put_silently(request)) {
        request->is_queued = false;
        return false;
    }
    if (may_move) ++con.movable;
    if (opening) con.openings.push_back(std::move(opening));
    Note_Queued(con);
    raise_peak(con.queue_peak, std::max(con.MsgQueue.Length(), 1)); // 0 if the worker has already taken the request
    return true;
}

bool Queue_Request(TCONDETAIL& con, std::unique_ptr<TMSGQUEUEEL>& request) {
    if (!Queue_Silently(con, request)) return false;
    con.MsgQueue.wake();
    return true;
}

void Request_Taken(TCONDETAIL& con, const TMSGQUEUEEL& request) {
    if (request.any_connection) --con.movable;
}

void Request_Done(TCONDETAIL& con, const TMSGQUEUEEL& request) {
    if (!request.opening) return;
    const synchro::Guard guard(con.database->lock);
    std::erase(con.openings, request.opening);
}

void Refuse(const TMSGQUEUEEL& request, const Refusal& refusal) {
    Refusal complete = refusal;
    complete.was_queued = request.is_queued;
    if (request.table && refusal.object_id == 0) {
        complete.object_id = request.table->id;
        complete.object_name = request.table->definition.get()->name();
    }
    const client::AnswersBy by(request.kernel_connection); // this thread may be executing another request
    for (Answer& answer : request.known.refuse(*request.message, complete)) Send(std::move(answer));
}

} // namespace utility
