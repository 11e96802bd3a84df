#include "client/redundancy/broadcast_interfaces.h"

#include "platform/network/network_interfaces.h"
#include "streams/sockets/transport_choice.h"
#include "values/lines.h"

namespace broadcast {

using commsocket::TOPTION;
using commsocket::TOPTIONNAME;
using std::chrono::steady_clock;

namespace {

constexpr auto ip_level = commsocket::TSOCKETLEVEL::IP_PROTOCOL_FOR_IP_LEVEL;

constexpr std::string_view add_call = "Set_Socket_Option(MulticastSocket,Add_Membership";

bool check_interface(bool success, std::string_view call, const std::string& address, std::string_view unit = "Broadcast") {
    if (!success) {
        cono::Put_Line(std::string(unit) + ":: CommSocket." + std::string(call) + "," + address + ") failed.",
                       cono::Line_Kind::E);
    }
    return success;
}

TOPTION membership(TOPTIONNAME change, const char* group, const std::string& address) {
    return {.Name = change, .Multicast_Address = group, .Local_Interface = address};
}

} // namespace

Interfaces::Interfaces(const commsocket::TSOCKET& multicast, const commsocket::TSOCKET& client, const std::string& address1,
                       const std::string& address2)
    : MulticastSocket_(multicast), ClientSocket_(client) {
    if (!address1.empty() && address1 != ipc::Local_Address) slots_.push_back({address1});
    if (!address2.empty() && address2 != ipc::Local_Address && address2 != address1) slots_.push_back({address2});
    slots_.push_back({std::string(ipc::Local_Address)});
}

bool Interfaces::add(const char* group, const Slot& slot) const {
    return Set_Socket_Option(MulticastSocket_, ip_level, membership(TOPTIONNAME::ADD_MEMBERSHIP, group, slot.Address));
}

bool Interfaces::drop(const char* group, const Slot& slot) const {
    return Set_Socket_Option(MulticastSocket_, ip_level, membership(TOPTIONNAME::DROP_MEMBERSHIP, group, slot.Address));
}

void Interfaces::join() {
    const synchro::Guard guard(lock_);
    for (Slot& slot : slots_) {
        const std::string_view call = &slot == &slots_.back() ? "AddSocketToMultiGrp(MulticastSocket,Add_Membership" : add_call;
        check_interface(add(routable_group, slot), call, slot.Address, "BroadcastR");
        slot.Joined = check_interface(add(local_group, slot), call, slot.Address);
    }
}

// Joining fails if the socket is already a member. In that case, the socket leaves the groups first and joins them again.
bool Interfaces::join_again(const Slot& slot) const {
    add(routable_group, slot);
    if (add(local_group, slot)) return true;
    drop(routable_group, slot);
    check_interface(drop(local_group, slot), "Set_Socket_Option(MulticastSocket,Drop_Membership", slot.Address);
    add(routable_group, slot);
    return check_interface(add(local_group, slot), add_call, slot.Address);
}

// The socket keeps its memberships when an interface is deleted, and it can have only twenty. So they are dropped here.
// Failures are not reported.
void Interfaces::leave(Slot& slot) const {
    for (const char* const group : {routable_group, local_group}) {
        if (slot.number != 0) platform::drop_membership(MulticastSocket_.Handle, group, slot.number);
        platform::set_option(MulticastSocket_.Handle, ip_level, membership(TOPTIONNAME::DROP_MEMBERSHIP, group, slot.Address));
    }
    slot.Joined = false;
    slot.number = 0;
}

// An interface can be deleted and created again between two checks. Then no call fails, but the socket receives nothing on it
// any more. A new interface number shows that this has happened.
void Interfaces::follow_replacement(Slot& slot) {
    const std::uint32_t number = platform::interface_number(slot.Address);
    if (number == 0) return;
    if (slot.number != 0 && slot.number != number) {
        leave(slot);
        slot.Joined = join_again(slot);
    }
    slot.number = number;
}

// Selects the slot's interface for the sending socket. Returns true if this has succeeded.
bool Interfaces::Refresh_Interface(Slot& slot) {
    if (!slot.Ready && steady_clock::now() <= slot.Last_Try + std::chrono::seconds(2)) return false;
    if (!slot.Joined) slot.Joined = join_again(slot);
    slot.Last_Try = steady_clock::now();
    slot.Ready = check_interface(
        Set_Socket_Option(ClientSocket_, ip_level, {.Name = TOPTIONNAME::MULTICAST_IF, .Outgoing_If = slot.Address}),
        "Set_Socket_Option(ClientSocket,Multicast_If", slot.Address);
    if (!slot.Ready) leave(slot);
    return slot.Ready;
}

void Interfaces::refresh() {
    const synchro::Guard guard(lock_);
    for (Slot& slot : slots_) {
        if (Refresh_Interface(slot)) follow_replacement(slot);
    }
}

void Interfaces::send(std::span<const std::uint8_t> datagram, const Trace& trace) {
    const synchro::Guard guard(lock_);
    for (Slot& slot : slots_) {
        const bool is_loopback = &slot == &slots_.back();
        if (!Refresh_Interface(slot) && !is_loopback) {
            trace(slot.Address, std::nullopt);
            continue;
        }
        const std::string name = is_loopback ? "localhost" : slot.Address;
        trace(name + " [Routable]", Send_To_Host(ClientSocket_, datagram, routable_group, udp_port));
        trace(name, Send_To_Host(ClientSocket_, datagram, local_group, udp_port));
    }
}

} // namespace broadcast
