#include "quillon/intake/on_handles.h"

#include <string>
#include <utility>

#include "console/hub/hub.h"
#include "console/monitors/text_log.h"
#include "foundation/text/numbers/image.h"
#include "messages/m-o/browser.h"
#include "quillon/databases/connection_choice.h"
#include "quillon/databases/queue_length.h"
#include "quillon/databases/waiting_line.h"
#include "quillon/reports/log.h"
#include "quillon/state/process_state.h"
#include "quillon/worker/dbctx.h"

namespace utility {

using mess32::TRESULTCODE;
using Request = std::unique_ptr<TMSGQUEUEEL>;
using Handle = std::shared_ptr<TTRANSDETAIL>;

namespace {

void refuse_on_handle(Request& request, TRESULTCODE result) { Turn_Down(request, {.result = result}); }

// Puts a script's request into the queue of the handle that it names.
void forward(Request& request, TRESULTCODE otherwise) {
    const Handle handle = Process_Is_Active() ? Trans_Find2(request->fields().Handle) : nullptr;
    if (!handle) return refuse_on_handle(request, otherwise);
    Queue_To_Handle(request, handle, otherwise);
}

bool has_no_table(const TTRANSDETAIL& handle) {
    if (!handle.table || Find_Table(handle.table->id)) return false;
    cono::Put_Line(" [in XGetConStruct] : table" + number::image(handle.table->id) + " not found", cono::Line_Kind::D);
    return true;
}

Handle find_or_log(std::int32_t id) {
    const Handle handle = Trans_Find2(id);
    if (!handle) cono::Put_Line(" [in XGetConStruct] : connect" + number::image(id) + " not found", cono::Line_Kind::D);
    return handle;
}

// Returns null if there is no such handle, or if its table is no longer defined.
Handle XGetConStruct(std::int32_t id) {
    const Handle handle = find_or_log(id);
    return !handle || has_no_table(*handle) ? nullptr : handle;
}

// Like `XGetConStruct`, but also returns null if the process is not active.
Handle find_for_active(const TMSGQUEUEEL& request) {
    return Process_Is_Active() ? XGetConStruct(request.fields().Handle) : nullptr;
}

void queue_end(TCONDETAIL& con, const m::CTRANSSTATUS& message) {
    auto request = std::make_unique<TMSGQUEUEEL>(std::make_unique<m::CTRANSSTATUS>(message));
    static_cast<void>(Queue_Request(con, request)); // if the worker has ended, it has already closed its handles
}

// Ends the requests of the client that are still to open a handle. Otherwise, these handles would stay open forever. Returns
// false if there are none. The caller must look for an open handle after this call, because an opening may just have finished.
bool end_openings(const m::CTRANSSTATUS& message) {
    const std::int32_t id = message.status.TID;
    const auto opens_it = [=](const TMSGQUEUEEL& request) { return request.fields().TransactId == id; };
    const bool has_waited = id != 0 && Withdraw_Waiting(opens_it);
    const auto openings = End_Openings(opens_it);
    for (const TENDEDOPENING& opening : openings) queue_end(*opening.con, message);
    return has_waited || !openings.empty();
}

} // namespace

void Queue_To_Handle(Request& request, Handle handle, TRESULTCODE otherwise) {
    TCONDETAIL& con = *handle->con;
    Check_Trans_Queue_Length(con);
    if (!request->table) request->table = handle->table;
    if (const auto table = handle->table ? Find_Table(handle->table->id) : nullptr) request->definitions = table->definitions();
    // An upload in blocks has the parameters of its first block already.
    if (request->context.owner != handle->owner) request->context = dbctx::Context_Now(handle->owner);
    request->handle = std::move(handle);
    if (!Queue_Request(con, request)) refuse_on_handle(request, otherwise);
}

// --- of scripts

void Forward_Sql_Prepare(Request& request) { forward(request, TRESULTCODE::OBJECT_NOT_FOUND); }
void Forward_Sql_Fetch(Request& request) { forward(request, TRESULTCODE::OK); }
void Forward_Sql_Exec(Request& request) { forward(request, TRESULTCODE::OK); }
void Forward_Sql_Close(Request& request) { forward(request, TRESULTCODE::OK); }

void Forward_Sql_Bindin(Request& request) {
    constexpr TRESULTCODE otherwise = TRESULTCODE::OBJECT_NOT_FOUND;
    const Handle handle = Process_Is_Active() ? Trans_Find2(request->fields().Handle) : nullptr;
    if (!handle || !handle->bBindIn) return refuse_on_handle(request, otherwise);
    Queue_To_Handle(request, handle, otherwise);
}

void Forward_Transaction_Control(Request& request) {
    constexpr TRESULTCODE otherwise = TRESULTCODE::OBJECT_NOT_FOUND;
    const Handle transaction = find_for_active(*request);
    if (!transaction) return refuse_on_handle(request, otherwise);
    Queue_To_Handle(request, transaction, otherwise);
}

// --- of browsers and page connections

void Forward_Pg_Ctrl(Request& request) {
    if (!Process_Is_Active()) return refuse_on_handle(request, TRESULTCODE::OK);
    const Handle page = XGetConStruct(request->fields().Handle);
    if (!page) return refuse_on_handle(request, TRESULTCODE::QLN_SEQUENCE_ERROR);
    Queue_To_Handle(request, page, TRESULTCODE::QLN_SEQUENCE_ERROR);
}

void Forward_Browser_Control(Request& request) {
    const auto& control = static_cast<const m::o::CDBPCTRL&>(*request->message);
    Handle browser;
    if (control.Control != mess32::TLISTCOMMAND::CLOSELST) {
        browser = find_for_active(*request);
    } else {
        m::CTRANSSTATUS end;
        end.status.TID = control.ConnectId;
        const bool was_opening = end_openings(end);
        browser = find_or_log(control.ConnectId);
        if (!browser && was_opening) return;
        if (browser) Trans_Doom(*browser);
    }
    if (!browser) return refuse_on_handle(request, TRESULTCODE::COMMAND_NOT_ACCEPT);
    Queue_To_Handle(request, browser, TRESULTCODE::COMMAND_NOT_ACCEPT);
}

void Forward_Database_New_Value(Request& request) {
    if (const Handle browser = find_for_active(*request)) return Queue_To_Handle(request, browser, TRESULTCODE::OK);
    if (request->fields().TransactId == 0) {
        Write_Log({.name = "???"}, "DatabaseNewValue: This is very unexpected situation, please report!");
    }
    refuse_on_handle(request, TRESULTCODE::OK);
}

void Forward_Auto_Refresh(Request& request) {
    if (const Handle browser = find_for_active(*request)) return Queue_To_Handle(request, browser, TRESULTCODE::OK);
    cono::Put_Line("Nenajdena CTransactEx", cono::Line_Kind::I);
}

// --- the end of a client's transaction

void On_Trans_Status(const m::CTRANSSTATUS& message) {
    const std::int32_t id = message.status.TID;
    const bool was_opening = end_openings(message);
    if (const Handle handle = Trans_Find2(id)) {
        if (Trans_Doom(*handle)) queue_end(*handle->con, message);
    } else if (!was_opening) {
        const std::string text = "Panic1: transaction" + number::image(id) + " not found, cannot close!";
        textlog::Put_Line(textlog::Default_Log(), text, false, false);
    }
}

} // namespace utility
