#include "quillon/state/queued_request.h"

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

bool Queue_Request(TCONDETAIL& con, std::unique_ptr<TMSGQUEUEEL>& request) {
    if (!con.queue.put(request)) return false;
    con.queue.wake();
    return true;
}

void Refuse(const TMSGQUEUEEL& request, const Refusal& refusal) {
    Refusal complete = refusal;
    complete.was_queued = request.queued != 0;
    if (request.table && refusal.object_id == 0) {
        complete.object_id = request.table->id;
        complete.object_name = request.table->definition.get()->name();
    }
    const client::AnswersBy by(request.kernel_connection); // this thread may be executing another request
    for (Answer& answer : request.known.refuse(*request.message, complete)) Send(std::move(answer));
}

} // namespace utility
