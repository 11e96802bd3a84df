#include "client/connection/reconnect.h"

#include <string>

#include "client/connection/connection_slot.h"
#include "client/connection/kernel_stream.h"
#include "client/put_line.h"
#include "client/redundancy/hot_server.h"
#include "client/redundancy/redundancy.h"
#include "foundation/text/numbers/image.h"
#include "foundation/text/task_name.h"
#include "process/arguments/arguments.h"

namespace client {

namespace {

using cono::Line_Kind;

// Makes one attempt with the addresses in the slot.
bool reopen(TCONNECTIONSLOT& slot) {
    cono::Put_Line("CLIENT - Restore connect to " + slot.Server1 + "," + slot.Server2, Line_Kind::I);
    if (Open_Stream(slot, next_connection_number()) != TCONNECTRESULT::CROK) {
        cono::Put_Line("CLIENT - Reconnect Error.", Line_Kind::W);
        return false;
    }
    Send_Connect_Request(slot);
    slot.ConnectMsg.reconnect_request = false;
    cono::Put_Line("CLIENT - Reconnect to Norda Server OK.", Line_Kind::I);
    return true;
}

bool reopen_to(TCONNECTIONSLOT& slot, const std::string& name, const ServerAddresses& server) {
    slot.KernelName = name;
    slot.Server1 = server.first;
    slot.Server2 = server.second;
    arguments::Server_Name = server.first;
    arguments::Second_Server_Name = server.second;
    slot.Transport = ipc::Transport_Flags();
    if (!reopen(slot)) return false;
    rd::Trace("Calling RD.Client.ReconnectToKernel_CALLBACK to set bConnectIfHotFound to True");
    redundancy().ReconnectToKernel_CALLBACK();
    return true;
}

void restore_to_hot(TCONNECTIONSLOT& slot) {
    redundancy().Send_BCReqInfo();
    const auto hot = FindHS(2);
    if (!hot) return rd::Trace("CLIENT - RestoreConnect: HOT Not Found");
    const std::string name = redundancy().Get_Hot_Name();
    rd::Trace("CLIENT - RestoreConnect: HOT Found " + name);
    reopen_to(slot, name, *hot);
}

// Returns the kernel in the list that is to be tried next. After the end of the list, this is the first one again.
std::optional<Redundancy::Member> next_member(TCONNECTIONSLOT& slot) {
    if (auto member = redundancy().Get_Server(slot.RestoreToKnlIdx)) return member;
    slot.RestoreToKnlIdx = 1;
    return redundancy().Get_Server(1);
}

void restore_from_list(TCONNECTIONSLOT& slot) {
    auto member = next_member(slot);
    const std::int32_t start = slot.RestoreToKnlIdx;
    while (member) {
        rd::Trace("CLIENT - RestoreConnect to Norda Server=" + member->name + " from list of Norda Servers.");
        const bool restored = reopen_to(slot, member->name, Choose_Server_Addresses(member->addresses));
        ++slot.RestoreToKnlIdx;
        if (restored) return;
        member = next_member(slot);
        if (member && slot.RestoreToKnlIdx == start) {
            return rd::Trace("CLIENT - Reconnect abort. End of list of Norda Servers.");
        }
    }
    rd::Trace("CLIENT - Reconnect abort. Empty list of Norda Servers !!!");
}

} // namespace

void RestoreConnect(std::uint8_t slot_number, std::int32_t connection_number) {
    TCONNECTIONSLOT& slot = Connection_Slot(slot_number);
    const synchro::Guard guard(slot.Lock);
    if (connection_number != 0 && connection_number != slot.connectionSqId) return;
    const std::string state(enumeration::image(slot.State.load()));
    client::Put_Line("CLIENT - RestoreConnect BEGIN status = " + state + " connectionSqId=" + number::image(connection_number) +
                         " from " + taskname::Get(),
                     Line_Kind::I);
    if (slot.State != TCONNECTIONSTATE::WAITINGFORRECONNECT) {
        client::Put_Line("RestoreConnect END connectVar_Arr(kId).status = " + state, Line_Kind::D);
    } else if (slot.RedundancyGroup.empty()) {
        reopen(slot);
    } else if (arguments::Group_Multicast) {
        restore_to_hot(slot);
    } else {
        restore_from_list(slot);
    }
}

void Request_Reconnect() {
    TCONNECTIONSLOT& slot = Connection_Slot(0);
    const synchro::Guard guard(slot.Lock);
    slot.ConnectMsg.reconnect_request = true;
    reconnection_ticks = 10;
}

} // namespace client
