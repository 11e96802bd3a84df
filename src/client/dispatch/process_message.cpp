#include "client/dispatch/process_message.h"

#include <exception>
#include <optional>
#include <string>
#include <typeinfo>

#include "client/connection/connection_slot.h"
#include "client/connection/console_bootstrap.h"
#include "client/connection/exit_process.h"
#include "client/connection/message_trace.h"
#include "client/connection/send.h"
#include "client/dispatch/channels.h"
#include "client/dispatch/dispatch.h"
#include "client/dispatch/hooks.h"
#include "client/redundancy/redundancy.h"
#include "client/transactions/transaction_store.h"
#include "console/faults/fatal_report.h"
#include "foundation/text/numbers/image.h"
#include "messages/core/class_registry.h"
#include "messages/m-bcast/broadcasts.h"
#include "messages/m-o/notices.h"
#include "messages/m-o/values.h"
#include "messages/m-vct/management_console.h"
#include "messages/m/connection.h"
#include "messages/messdc/connection_control.h"
#include "process/arguments/arguments.h"
#include "process/diagnostics/assertions.h"
#include "process/diagnostics/debug_categories.h"
#include "process/diagnostics/run_time_information.h"
#include "process/os/files_and_process.h"
#include "values/lines.h"

namespace client {

namespace {

using cono::Line_Kind;
using transstore::data::Set_Trans;

bool shows_processing(const m::CMESSAGE& message) {
    const arguments::TraceCategories& categories = arguments::Trace;
    if (!debuginfo::Is_On(categories.nv_in) && !debuginfo::Is_On(categories.msg_in)) return false;
    if (dynamic_cast<const m::o::NV*>(&message)) return debuginfo::Is_On(categories.nv_in);
    if (dynamic_cast<const m::bcast::CBCMESSAGE*>(&message)) return debuginfo::Is_On(categories.broadcast_in);
    return debuginfo::Is_On(categories.msg_in);
}

void Trace_Processing(const m::CMESSAGE& message) {
    if (shows_processing(message)) {
        cono::Put_Line("PROCESSING: " + message.Image() + " prio =" + number::image(message.header.priority) + " ",
                       Line_Kind::D);
    }
    Trace_Message(message, TMSGDIRECTION::INMESSDISP);
}

// --- the client's own services. Each answers at once, so the request's transaction ends with the answer.

template <class Answer>
Answer answer_to(const m::CMESSAGE& request, Answer answer = {}) {
    answer.header = request.header;
    Set_Trans(answer.header, transstore::data::Answer_At_Once(request.header));
    return answer;
}

void send(m::CMESSAGE& answer, std::uint32_t destination_id, const m::CMESSAGE& request) {
    Send_Addressed(answer, {destination_id}, {.sender_id = request.header.clientId, .is_answer = true});
}

void serve(const m::vct::CGETREGISTEREDDEBUGINFO& request) {
    auto answer = answer_to<m::vct::CRESPREGISTEREDDEBUGINFO>(request);
    answer.answeringClientId = Connection_Id(0);
    answer.entries = debuginfo::List_Registered();
    send(answer, request.replyTo, request);
}

void serve(const m::vct::CDM_RTI_GETRTIPS& request) {
    auto answer = answer_to<m::vct::CDM_RTI_REGISTEREDRTIPS>(request);
    answer.entries = rti::executive::List_Registered();
    send(answer, request.replyTo, request);
}

// Returns nothing if there is no such object, or if the command fails.
std::optional<std::string> execute(const m::vct::CDM_RTICMDRQ& request) try {
    return rti::executive::Execute({request.index, request.serial}, request.command);
} catch (const std::exception&) {
    cono::Put_Line("Exception in RTI Command : " + request.command + "\n" + assertutils::information(assertutils::occurrence()),
                   Line_Kind::E);
    return std::nullopt;
}

void serve(const m::vct::CDM_RTICMDRQ& request) {
    const auto text = execute(request);
    auto answer = answer_to<m::vct::CDM_RTICMDRESP>(request);
    answer.success = text.has_value();
    answer.answer = text.value_or("");
    send(answer, request.header.clientId, request);
}

void serve(const messdc::CMSGDC_STARTLISTEN_REQUEST& request) {
    auto answer = answer_to(request, dico_bootstrap::Start_Listen(request));
    send(answer, request.Requester, request);
}

void serve(const messdc::CMSGDC_CONNECT_REQUEST& request) {
    dico_bootstrap::Queue_Cono_Bootstrap(transstore::data::Answer_At_Once(request.header), request);
}

void serve(const m::o::CPROCESCTRLMSG&) {
    cono::Put_Line("ExitProcess - CProcesCtrlMsg was received", Line_Kind::E);
    Exit_Process(0);
}

void serve(const m::CRLYLOSTCONNECTTOKERNEL&) {
    cono::Put_Line("Connected to Norda Server by RLY. RLY lost connect to Norda Server. Client terminating.", Line_Kind::E);
    os_services::Terminate_Self(enumeration::code(errortolog::ERROR_KIND::KERNEL_ERROR));
}

// If the message has exactly this class, calls the service for it and returns true.
template <class Request>
bool serve_exactly(const m::CMESSAGE& message) {
    if (typeid(message) != typeid(Request)) return false;
    serve(static_cast<const Request&>(message));
    return true;
}
// Like `serve_exactly`, but also for derived classes.
template <class Request>
bool serve_family(const m::CMESSAGE& message) {
    const auto* const request = dynamic_cast<const Request*>(&message);
    if (request) serve(*request);
    return request != nullptr;
}

// Any CPROCESCTRLMSG ends the process. But if the process is allowed to be offline, only the command `end_process` does.
bool ends_process(const m::CMESSAGE& message) {
    const auto* const order = dynamic_cast<const m::o::CPROCESCTRLMSG*>(&message);
    return order && (order->command == m::o::CPROCESCTRLMSG::end_process || !arguments::Offline_Allowed);
}

bool serve_itself(const m::CMESSAGE& message) {
    return serve_exactly<m::vct::CGETREGISTEREDDEBUGINFO>(message) ||
           serve_exactly<messdc::CMSGDC_STARTLISTEN_REQUEST>(message) ||
           serve_exactly<messdc::CMSGDC_CONNECT_REQUEST>(message) ||
           (ends_process(message) && serve_exactly<m::o::CPROCESCTRLMSG>(message)) ||
           serve_exactly<m::CRLYLOSTCONNECTTOKERNEL>(message) ||
           (typeid(message) == typeid(m::CCHANGERDSTATUS) && redundancy().Is_In_Group()) ||
           serve_family<m::vct::CDM_RTI_GETRTIPS>(message) || serve_family<m::vct::CDM_RTICMDRQ>(message);
}

void leave_unprocessed(const unicom::Channel_Message& element) {
    const m::CMESSAGE& message = *element.message;
    if (debuginfo::Is_On(arguments::Trace.msg_in)) {
        cono::Put_Line(std::string(messages::External_Name(message)) + " - Not Processing [" +
                           number::image(message.header.clientId) + "]",
                       Line_Kind::D);
    }
    Abort_Begun_Trans(element.channel, message.header);
}

} // namespace

void ProcessMessage(unicom::Channel_Message& element) {
    const m::CMESSAGE& message = *element.message;
    Trace_Processing(message);
    if (transstore::Kind(message.header.transKind).receiver != transstore::Side::NONE) return Process_Trans_Message(message);
    if (Dispatch(element)) return;
    const auto class_dispatch = Class_Dispatch_Hook.load();
    if (class_dispatch && class_dispatch(message)) return;
    if (!serve_itself(message)) leave_unprocessed(element);
}

void Abort_Begun_Trans(const unicom::TCOMCHANNELHANDLE& channel, const mess32::THEADER& header) {
    if (header.transKind != transstore::BEGIN && header.transKind != transstore::BEGIN_ONE_SHOT) return;
    m::CTRANSABORT abort = transstore::data::Make_Abort(header.transKind, header.transNr, false);
    if (!channel || channel == CH_Server())
        Send_Message(abort, {.sender_id = header.clientId, .is_answer = true});
    else
        unicom::Send(channel, abort);
}

} // namespace client
