#include "quillon/databases/redundancy_change.h"

#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "client/redundancy/redundancy.h"
#include "console/hub/hub.h"
#include "console/texts/version.h"
#include "messages/m/roots.h"
#include "process/arguments/arguments.h"
#include "process/os/console_title.h"
#include "quillon/databases/connection_choice.h"
#include "quillon/databases/waiting_line.h"
#include "quillon/diagnostics/performance_variable.h"
#include "quillon/reports/calltabtrigger.h"
#include "quillon/state/process_state.h"
#include "quillon/state/queued_request.h"

namespace utility {

using cono::Line_Kind;

namespace {

void put(const std::string& text) { cono::Put_Line("ChangeRDStatus" + text, Line_Kind::I); }

// If the worker has just ended, the request is not needed any more.
void queue(TCONDETAIL& con, std::unique_ptr<m::CMESSAGE> message, TREQUESTKIND kind) {
    auto request = std::make_unique<TMSGQUEUEEL>(std::move(message));
    request->kind = kind;
    static_cast<void>(Queue_Request(con, request));
}

void queue_abort(TCONDETAIL& con, std::int32_t id) {
    auto end = std::make_unique<m::CTRANSSTATUS>();
    end->status.TID = id;
    queue(con, std::move(end), TREQUESTKIND::DB_TRANSACT_ABORT_SBS);
}

// Ends all that clients have open, and what they are still about to open. `is_gone` gets the number of a client's kernel
// connection.
void abort_clients(const std::function<bool(std::int32_t kernel_connection)>& is_gone) {
    const auto is_theirs = [&](const TMSGQUEUEEL& request) { return is_gone(request.kernel_connection); };
    Withdraw_Waiting(is_theirs);
    for (const TENDEDOPENING& opening : End_Openings(is_theirs)) queue_abort(*opening.con, opening.id);
    for (const auto& handle : Trans_Apply([&](const TTRANSDETAIL& each) { return is_gone(each.kernel_connection); })) {
        if (Trans_Doom(*handle)) queue_abort(*handle->con, handle->id);
    }
}

void Close_Db_Connections(TDBDETAIL& database) {
    std::vector<std::shared_ptr<TCONDETAIL>> connections;
    {
        const synchro::Guard guard(database.lock);
        database.connects.Iterate([&](const CLOGCONNECT& element) { connections.push_back(element.Det); });
    }
    for (const auto& con : connections) {
        queue(*con, std::make_unique<m::CCHANGERDSTATUS>(), TREQUESTKIND::DB_CLOSECON_SBS);
    }
}

void Close_All_Db_Connections() {
    for (const auto& database : All_Databases()) Close_Db_Connections(*database);
}

} // namespace

void Handle_Change_RD_Status(const m::CCHANGERDSTATUS& message) {
    if (Redundancy_State.exchange(message.state) != message.state) ChangeRDStatus();
}

void Handle_Client_Mode(const m::CCLIENTMODE& message) {
    if (Client_Mode.exchange(message.mode) != message.mode) ChangeRDStatus();
}

void ChangeRDStatus() {
    std::string state = " " + enumeration::image_or_number(Redundancy_State.load());
    if (arguments::Workstation_Number != 0) state += " - " + enumeration::image_or_number(Client_Mode.load());
    put(state);
    Update_Title_Banner();
    if (Process_Is_Active()) return put(" - going to Active on HOT");

    sv_system_qlndbperf::Close();
    calltabtrigger::Set_Passive_All();
    put(" - closing all registered contexts");
    abort_clients([](std::int32_t) { return true; });
    put(" - closing all transactions");
    if (!arguments::Shared_Database) return;
    if (!client::redundancy().Is_In_Group()) {
        cono::Put_Line("Closing all connections due to /DBSH parameter", Line_Kind::I);
        Close_All_Db_Connections();
    } else {
        cono::Put_Line("Both /DBSH and /RD parameters are configured, /DBSH will be ignored.", Line_Kind::W);
    }
}

void Abort_Earlier_Clients(std::int32_t last_connection) {
    abort_clients([=](std::int32_t kernel_connection) { return kernel_connection <= last_connection; });
}

void Update_Title_Banner() {
    const std::string banner =
        version_info::Banner(arguments::Workstation_Name.get(), arguments::Application_Name.get(),
                             enumeration::code(Redundancy_State.load()), enumeration::code(Client_Mode.load()));
    consolewin::Set_Title(banner);
    cono::SetCustomHeader(banner);
}

} // namespace utility
