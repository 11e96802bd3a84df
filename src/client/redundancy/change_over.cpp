#include "client/redundancy/change_over.h"

#include <atomic>
#include <memory>
#include <mutex>
#include <string>

#include "client/connection/connection_slot.h"
#include "client/connection/disconnect.h"
#include "client/connection/reconnect.h"
#include "client/dispatch/message_queue.h"
#include "client/redundancy/broadcast.h"
#include "client/redundancy/kernel_table.h"
#include "client/redundancy/redundancy.h"
#include "client/redundancy/server_list.h"
#include "client/start.h"
#include "process/arguments/arguments.h"
#include "process/identity/process_kind.h"
#include "process/os/files_and_process.h"
#include "streams/sockets/socket.h"

namespace rd::client {

namespace {

std::atomic<bool> bConnectIfHotFound = false;
std::atomic<bool> restore_delayed = false;

// Sets the kernel that is to be tried next. Returns false if the settings' list does not contain it.
bool Choose_Member(std::string_view name) {
    const auto server = Find_Server(name);
    if (!server) {
        Trace("New HS name is not in server list", 2);
        return false;
    }
    const std::int32_t index = Find_Index_By_Address(commsocket::Resolve_Address(server->first));
    ::client::TCONNECTIONSLOT& slot = ::client::Connection_Slot(0);
    const synchro::Guard guard(slot.Lock);
    slot.RestoreToKnlIdx = index;
    return true;
}

struct Restore final : runnableaction::CRUNNABLEACTION {
    explicit Restore(std::string_view member) : next_member(member) {}
    void Run() override {
        if (!next_member.empty() && !Choose_Member(next_member)) return;
        if (restore_delayed) return Trace("RestoreConnect was delayed.");
        // Meanwhile, an older message may have reported that the kernel is not hot. Then the next announcement of a hot kernel
        // starts the connection.
        if (arguments::Group_Multicast && state::Get_Hot_Name().empty()) bConnectIfHotFound = true;
        ::client::RestoreConnect(0, 0);
    }
    const std::string next_member;
};

// Connects after everything else in the queue has been handled. By then, the process has ended everything that the clients of
// the old kernel had open, and has refused their remaining requests. This must happen before the connection: the next kernel
// may take minutes to answer, and its answer makes the process active again.
void Try_Restore(std::string_view next_member = {}) {
    constexpr std::uint32_t behind_all = 0;
    ::client::Post_Runnable_Action(std::make_shared<Restore>(next_member), behind_all);
}

void follow_announcements(std::string_view expected) {
    const std::string hot = state::Get_Hot_Name();
    if (!hot.empty() && hot == expected) {
        Trace("RestoreConnect: HS found.");
        Try_Restore();
        bConnectIfHotFound = false;
    } else {
        bConnectIfHotFound = true;
        Trace(hot.empty() ? "RestoreConnect: HS not found => WAITING." : "RestoreConnect: Waiting for expected HS");
    }
    state::Send_BCReqInfo();
}

class Group final : public ::client::Redundancy {
public:
    bool Is_In_Group() const override { return state::Is_In_Group(); }

    std::optional<Member> Get_Server(std::int32_t number) const override { return client::Get_Server(number); }
    std::string Find_Name_By_Address(std::uint32_t address) const override { return client::Find_Name_By_Address(address); }
    std::int32_t Find_Index_By_Address(std::uint32_t address) const override { return client::Find_Index_By_Address(address); }

    std::optional<::client::ServerAddresses> Get_Hot_Addresses() const override { return state::Get_Hot_Addresses(); }
    bool Is_Hot_Ready() const override { return state::Is_Hot_Ready(); }
    std::string Get_Hot_Name() const override { return state::Get_Hot_Name(); }
    void Send_BCReqInfo() override { state::Send_BCReqInfo(); }
    void FreeRDInfo() override { state::FreeRDInfo(); }
    void SetCSIfHot(std::string_view kernel_name) override { state::SetCSIfHot(kernel_name); }

    void DisconnectFromKernel_CALLBACK() override { bConnectIfHotFound = Is_In_Group(); }
    void ReconnectToKernel_CALLBACK() override { bConnectIfHotFound = false; }

    void Answer_Request(const m::bcast::CBCREQINFO& request) override { broadcast::Answer_Request(request); }
};
constinit Group the_group;

void set_own_information() {
    m::bcast::CBCINFO own;
    own.Name = krvu::sbutf8::BOUNDED_80(prockind::Image(prockind::Own_Kind));
    own.HostName = krvu::sbutf8::BOUNDED_80(os_services::Get_Local_Host_Name(true));
    broadcast::Set_Info(own);
}

void start() {
    set_own_information();
    state::Init(arguments::Redundancy_Group.get());
    ::client::set_redundancy(the_group);
    ::client::Start_Tasks();
    if (!state::Is_In_Group()) return;
    if (arguments::Group_Multicast) ::client::Start_Broadcast();
    state::Send_BCReqInfo();
}

} // namespace

void On_Change_RD_Status(const m::CCHANGERDSTATUS& message) {
    if (!state::Is_In_Group() || message.state == mess32::TRDSTATE::RS_HS) return;
    Trace("Current HS change status to " + enumeration::image_or_number(message.state) + " => Disconnect. New HS name is " +
          std::string(message.name));
    ::client::FreeConnect(0, 0, false);
    if (arguments::Group_Multicast) {
        follow_announcements(message.name);
    } else if (!message.name.empty()) {
        Try_Restore(message.name);
    }
}

void Receiv_BCInfo(const m::bcast::CBCINFO& message) {
    if (!state::Receive_Info(message) || state::Get_Ready_Hot_Name().empty() || !bConnectIfHotFound.exchange(false)) return;
    Trace("Ready Hot Found (Receiv_BCInfo). Calling RestoreConnect.");
    Try_Restore();
}

void Receiv_IamHot(const m::bcast::rd::CIAMHOT& message) {
    if (!state::Is_In_Group() || message.GroupName != state::Get_Group_Name()) return;
    Trace("Receiv_IamHot from (" + std::string(message.AddrText) + ")");
    if (state::Receive_Info(message) && !state::Get_Hot_Name().empty() && bConnectIfHotFound.exchange(false)) Try_Restore();
}

void Delay_RestoreConnect(bool delayed) { restore_delayed = delayed; }

} // namespace rd::client

bool client::Init_Redundancy() {
    static std::once_flag started;
    std::call_once(started, &rd::client::start);
    return rd::state::Is_In_Group();
}
