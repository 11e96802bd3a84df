#include "client/connection/console_bootstrap.h"

#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "client/connection/kernel_stream.h"
#include "client/connection/send.h"
#include "foundation/text/task_name.h"
#include "messages/stream/observers.h"
#include "process/identity/process_kind.h"
#include "streams/connection/connection_failure.h"
#include "streams/connection/default_acceptors.h"
#include "streams/connection/patience.h"
#include "streams/connection/sites.h"
#include "streams/connection/stream_header.h"
#include "streams/connection/transport.h"
#include "streams/core/data_streams.h"
#include "streams/core/thread_pools.h"
#include "values/lines.h"

namespace dico_bootstrap {

using ipc::TTRANSPORT_KIND;
using messdc::CMSGDC_CONNECT_REQUEST;
using messdc::TPORTKIND;
using transstore::data::TTRANSSTATE;

namespace {

constexpr std::string_view task_name = "TTaskContext_ConoBootstrap";

void Send_Connect_Response(TTRANSSTATE state, std::uint32_t requester, bool accepted) {
    messdc::CMSGDC_CONNECT_RESP response;
    Set_Trans(response.header, state);
    response.Accepted = accepted;
    client::Send_Addressed(response, {requester});
}

bool call_console(const CMSGDC_CONNECT_REQUEST& request) try {
    if (request.Transport == TTRANSPORT_KIND::IPC_SHAREDMEMORY2) return false;
    auto chain = ipc::open_transport({request.Transport, request.Address1, request.Address2, request.Port1, request.Port2});
    if (!chain) return false;
    chain->Set_Description(request.Transport == TTRANSPORT_KIND::IPC_TCPIP ? "CONO TCP/IP" : "CONO DualTCP/IP");
    ipc::Patience patience(*chain, client::patience());
    stream_header::connect(*chain, {prockind::Own_Kind_Name(), {}, request.Use_Packed, dico_serviceid::STREAM_CONO_BOOTSTRAP});
    t3dataoutputstream_le::Write_U32(chain->Top().output, request.ConnectId);
    chain->Top().output.Flush();
    return !patience.has_ended() && dccono::Start_Observable(std::move(chain));
} catch (const errors::END_ERROR&) {
    return false; // the console has closed the connection, or refused it
} catch (...) {
    ipc::report_connection_failure("CONO connection", task_name);
    return false;
}

class TTASKCONTEXT_CONOBOOTSTRAP final : public workertask::TJOB {
public:
    TTASKCONTEXT_CONOBOOTSTRAP(const CMSGDC_CONNECT_REQUEST& request, TTRANSSTATE transaction)
        : Request_(request), Transaction_(transaction) {}

    void Execute() override {
        taskname::Set(task_name);
        Send_Connect_Response(Transaction_, Request_.Requester, call_console(Request_));
    }

private:
    const CMSGDC_CONNECT_REQUEST Request_;
    const TTRANSSTATE Transaction_;
};

std::optional<dicosite::Site> start_site(const messdc::CMSGDC_STARTLISTEN_REQUEST& request) {
    if (!enumeration::is_listed(request.Port_Kind)) return std::nullopt;
    const std::int32_t port = request.Port_Kind == TPORTKIND::CTFIXEDPORT ? request.Port : dicosite::TDCSITE::any_port;
    return dicosite::Site_Table().Start_Site(port, default_dcsd_sockaccept::Register_Acceptors());
}

} // namespace

messdc::CMSGDC_STARTLISTEN_RESPONSE Start_Listen(const messdc::CMSGDC_STARTLISTEN_REQUEST& request) {
    messdc::CMSGDC_STARTLISTEN_RESPONSE answer;
    answer.Port_Kind = request.Port_Kind;
    answer.RequestId = request.RequestId;
    if (const auto site = start_site(request)) {
        answer.Address = site->Address;
        if (request.Port_Kind == TPORTKIND::CTAUTOPORT) answer.Port = site->Port;
    } else {
        answer.Status = messdc::TLISTENSTATUS::CSERROR;
        answer.Error_Code = -1;
    }
    return answer;
}

void Queue_Cono_Bootstrap(TTRANSSTATE answer_state, const CMSGDC_CONNECT_REQUEST& request) {
    // Consoles that do not answer must not use up the threads that the databases need.
    workertask::Task_Record task;
    if (taskpool_pools::has_room_for_callers()) task = workertask::Get_Task(taskpool_pools::Small_Stack());
    if (!workertask::Is_Valid(task)) {
        cono::Put_Line("CONO connection: No available tasks left.", cono::Line_Kind::E);
        return Send_Connect_Response(answer_state, request.Requester, false);
    }
    workertask::Run_Job(std::move(task), std::make_unique<TTASKCONTEXT_CONOBOOTSTRAP>(request, answer_state));
}

} // namespace dico_bootstrap
