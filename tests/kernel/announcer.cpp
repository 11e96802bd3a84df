#include "tests/kernel/announcer.h"

#include <array>
#include <cstdlib>
#include <stdexcept>

#include "foundation/streams/memory_streams.h"
#include "messages/m-bcast/datagram.h"
#include "tests/kernel/kernel.h"

namespace stand_in {

using namespace commsocket;
using namespace m::bcast;
using Datagram = std::vector<std::uint8_t>;

namespace {

constexpr std::int32_t port = 3119;
constexpr auto ip_level = TSOCKETLEVEL::IP_PROTOCOL_FOR_IP_LEVEL;

void require(bool success) {
    if (!success) throw std::runtime_error("the multicast sockets fail");
}

TSOCKET udp_socket(std::int32_t own_port) {
    if (!has_own_network()) throw std::logic_error("datagrams would leave this computer");
    TSOCKET socket{.Kind = TSOCKETKIND::ST_UDP};
    require(OpenSocketCon(socket) && BindSocketCon(socket, "", own_port, own_port != 0) &&
            Set_Socket_Option(socket, ip_level, {.Name = TOPTIONNAME::MULTICAST_IF, .Outgoing_If = "127.0.0.1"}));
    return socket;
}

Datagram datagram_of(const CBCMESSAGE& message) {
    stream_buf::dynamic::CSTREAMBUFFERDYNAMIC stream;
    msgmarshal::MarshalMsg(message, stream);
    return {stream.Data().begin(), stream.Data().end()};
}

// Returns an empty datagram when the socket fails.
Datagram receive(const TSOCKET& socket, TDGRAMSOURCE& source) {
    Datagram datagram(4096);
    datagram.resize(RecvFromSocketCon(socket, datagram, source).Count);
    return datagram;
}

} // namespace

bool has_own_network() { return std::getenv("QUILLON_OWN_NETWORK") != nullptr; }

CBCINFO_1_1_REDUNDKRNL announcement(std::string_view name, std::string_view group, std::string_view address,
                                    mess32::TRDSTATE state) {
    CBCINFO_1_1_REDUNDKRNL info;
    info.Name = krvu::sbutf8::BOUNDED_80(name);
    info.HostName = "host";
    info.IsKernel = true;
    info.InfoText = "Sample";
    info.GroupName = krvu::sbutf8::BOUNDED_32(group);
    info.IPAddr1 = krvu::sbutf8::BOUNDED_32(address);
    info.State = state;
    return info;
}

Announcer::Announcer(std::string_view name, std::string_view group, std::string_view address, mess32::TRDSTATE state)
    : hearing_(udp_socket(port)), sending_(udp_socket(0)), info_(announcement(name, group, address, state)) {
    for (const char* const joined : {"224.0.0.55", "224.0.2.55"}) {
        require(Set_Socket_Option(
            hearing_, ip_level,
            {.Name = TOPTIONNAME::ADD_MEMBERSHIP, .Multicast_Address = joined, .Local_Interface = "127.0.0.1"}));
    }
    answering_ = std::jthread([this] { answer_requests(); });
}

Announcer::~Announcer() { hearing_.Handle.close(); }

void Announcer::answer_requests() try {
    for (TDGRAMSOURCE source;;) {
        const auto message = msgmarshal::UnmarshalMsg(receive(hearing_, source));
        if (!dynamic_cast<const CBCREQINFO*>(message.get())) continue;
        const std::scoped_lock guard(lock_);
        Send_To(sending_, datagram_of(info_), source.Address);
        ++requests_;
    }
} catch (const common::E_WSA_ENOTSOCK&) {
    // The destructor has closed the socket.
}

void Announcer::set_state(mess32::TRDSTATE state) {
    const std::scoped_lock guard(lock_);
    info_.State = state;
}

void Announcer::become_hot() {
    const std::scoped_lock guard(lock_);
    info_.State = mess32::TRDSTATE::RS_HS;
    rd::CIAMHOT hot;
    static_cast<CBCINFO_1_1_REDUNDKRNL&>(hot) = info_;
    send(datagram_of(hot));
}

void Announcer::send(std::span<const std::uint8_t> datagram) const {
    require(Send_To_Host(sending_, datagram, "224.0.0.55", port));
}

Datagram Announcer::ask() const {
    const TSOCKET socket = udp_socket(0);
    require(Send_To_Host(socket, datagram_of(CBCREQINFO{}), "224.0.2.55", port));
    for (TDGRAMSOURCE source;;) {
        require(Select_Socket(socket, TSELECTMODE::CHECKREAD, Kernel::patience).Ready);
        const Datagram answer = receive(socket, source);
        if (!dynamic_cast<const CBCINFO_1_KRNL*>(msgmarshal::UnmarshalMsg(answer).get())) return answer;
    }
}

} // namespace stand_in
