#include "client/redundancy/broadcast.h"

#include <array>
#include <chrono>
#include <exception>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <thread>
#include <utility>

#include "client/redundancy/broadcast_interfaces.h"
#include "console/faults/fatal_report.h"
#include "foundation/streams/memory_streams.h"
#include "foundation/text/numbers/image.h"
#include "foundation/text/task_name.h"
#include "messages/core/class_registry.h"
#include "messages/m-bcast/datagram.h"
#include "platform/thread.h"
#include "process/diagnostics/debug_categories.h"
#include "streams/sockets/own_addresses.h"
#include "values/lines.h"
#include "values/nrcalendar/clock.h"

namespace broadcast {

using namespace std::chrono_literals;
using commsocket::TOPTIONNAME;
using commsocket::TSOCKET;
using cono::Line_Kind;
using m::bcast::CBCINFO;
using m::bcast::CBCMESSAGE;
using stream_buf::dynamic::CSTREAMBUFFERDYNAMIC;

namespace {

std::int32_t category = 0;

struct Network {
    const TSOCKET MulticastSocket;
    const TSOCKET ClientSocket;
    Interfaces interfaces{MulticastSocket, ClientSocket, commsockinfo::Address_Image(1), commsockinfo::Address_Image(2)};
};
std::atomic<Network*> network = nullptr; // null until it is open; never destroyed

struct OwnInformation {
    std::mutex lock; // guards what follows
    std::shared_ptr<const m::CMESSAGE> message;
    std::optional<nrcalendar::TTIME> start_time;
};
OwnInformation& own_information() {
    static auto& own = *new OwnInformation;
    return own;
}

// --- opening

bool check(bool success, const std::string& call) {
    if (!success) cono::Put_Line("Broadcast:: CommSocket." + call + " failed.", Line_Kind::E);
    return success;
}

// A socket is closed when the last copy of it is destroyed.
Network* open_sockets() {
    TSOCKET multicast{.Kind = commsocket::TSOCKETKIND::ST_UDP};
    TSOCKET client = multicast;
    const bool opened = check(OpenSocketCon(multicast), "OpenSocketCon(MulticastSocket)") &&
                        check(OpenSocketCon(client), "OpenSocketCon(ClientSocket)") &&
                        check(BindSocketCon(multicast, "", udp_port, true), "BindSocketCon(MulticastSocket)") &&
                        check(BindSocketCon(client, "", 0, false), "BindSocketCon(ClientSocket)");
    return opened ? new Network{multicast, client} : nullptr;
}

void set_reach(const TSOCKET& socket, const std::string& name) {
    constexpr auto level = commsocket::TSOCKETLEVEL::IP_PROTOCOL_FOR_IP_LEVEL;
    check(Set_Socket_Option(socket, level, {.Name = TOPTIONNAME::MULTICAST_TTL, .Time_To_Live = 64}),
          "Set_Socket_Option(" + name + ",Time_To_Live)");
    check(Set_Socket_Option(socket, level, {.Name = TOPTIONNAME::MULTICAST_LOOP, .Enabled = true}),
          "Set_Socket_Option(" + name + ",Multicast_Loop)");
}

// --- the threads

void take_datagram(std::span<const std::uint8_t> datagram, const commsocket::TDGRAMSOURCE& source) {
    const auto hook = Receive_Hook.load();
    if (!hook) return;
    const bool traced = debuginfo::Is_On(category);
    const std::string prefix =
        traced ? "Recvd bro from " + std::string(source.Host) + ":" + number::image(source.Port) + ". Unm beg ..." : "";
    const auto message = msgmarshal::UnmarshalMsg(datagram);
    if (!message) return cono::Put_Line("  Unmarshall to UNKNOWN MESSAGE: " + prefix, Line_Kind::W);
    message->SockAddr = source.Address;
    message->AddrText = source.Host;
    message->Port = source.Port;
    if (traced) cono::Put_Line(prefix + "  msg = " + std::string(messages::External_Name(*message)), Line_Kind::D);
    hook(*message);
}

void SocketListen_Tsk(const TSOCKET& socket) {
    std::array<std::uint8_t, 4096> buffer{};
    for (;;) {
        commsocket::TDGRAMSOURCE source;
        const commsocket::Datagram received = RecvFromSocketCon(socket, buffer, source);
        if (received.Success) {
            take_datagram(std::span(buffer).first(received.Count), source);
        } else {
            cono::Put_Line("BROADCAST: Receiv from RecvFromSocketCon Error " + Local_Name_Image(socket), Line_Kind::E);
            std::this_thread::sleep_for(100ms);
        }
    }
}

void tBroadcastRfshInit_Task(Interfaces& interfaces) {
    taskname::Set("tBroadcastRfshInit_Task");
    for (;;) {
        interfaces.refresh();
        std::this_thread::sleep_for(1s);
    }
}

void start_thread(const char* name, std::string_view place, std::function<void()> body) {
    platform::Thread(name, 12'000'000, [place, body = std::move(body)] {
        try {
            body();
        } catch (...) {
            errortolog::Task_Crash(errortolog::ERROR_KIND::THREAD_CRASH, std::current_exception(), place);
        }
    });
}

// --- sending

CSTREAMBUFFERDYNAMIC datagram_of(const CBCMESSAGE& message) {
    CSTREAMBUFFERDYNAMIC datagram;
    msgmarshal::MarshalMsg(message, datagram);
    return datagram;
}

void trace(const std::string& text) {
    if (debuginfo::Is_On(category)) cono::Put_Line("Broadcast." + text, Line_Kind::D);
}

std::string outcome(bool success, const CBCMESSAGE& message) {
    return (success ? " OK. Message = " : " FAILED. Message = ") + std::string(messages::External_Name(message));
}

} // namespace

void Start_Up() { category = debuginfo::Register("DBG.BROADCAST"); }

void Open() {
    Network* const opened = open_sockets();
    if (!opened) return;
    opened->interfaces.join();
    set_reach(opened->MulticastSocket, "MulticastSocket");
    set_reach(opened->ClientSocket, "ClientSocket");
    network = opened;
    start_thread("mcastlistentskptr", "Broadcast.SocketListen_Tsk", [=] { SocketListen_Tsk(opened->MulticastSocket); });
    start_thread("clientsocktskptr", "Broadcast.SocketListen_Tsk", [=] { SocketListen_Tsk(opened->ClientSocket); });
    start_thread("broadcastrfshinittsk", "Broadcast.tBroadcastRfshInit_Task",
                 [=] { tBroadcastRfshInit_Task(opened->interfaces); });
}

void SendBroadcast(const CBCMESSAGE& message) {
    Network* const opened = network;
    if (!opened) return;
    opened->interfaces.send(datagram_of(message).Data(), [&](const std::string& interface, std::optional<bool> success) {
        trace("SendBroadcast to interface " + interface + (success ? outcome(*success, message) : " CANCELLED - not Ready"));
    });
}

void SendAnswer(const CBCMESSAGE& message) {
    const Network* const opened = network;
    const bool success = opened && Send_To(opened->ClientSocket, datagram_of(message).Data(), message.SockAddr);
    trace("SendAnswer to " + std::string(message.AddrText) + ":" + number::image(message.Port) + outcome(success, message));
}

void SendUnicast(const CBCMESSAGE& message, const std::string& host, std::int32_t port) {
    const Network* const opened = network;
    const bool success = opened && Send_To_Host(opened->ClientSocket, datagram_of(message).Data(), host, port);
    trace("SendUnicast to " + host + ":" + number::image(port) + outcome(success, message));
}

void Set_Info(CBCINFO& message) {
    OwnInformation& own = own_information();
    const std::scoped_lock guard(own.lock);
    if (!own.start_time) own.start_time = nrcalendar::Clock();
    message.StartTime = *own.start_time;
    own.message = messages::copy(message);
}

void Answer_Request(const m::bcast::CBCREQINFO& request) {
    OwnInformation& own = own_information();
    std::unique_lock guard(own.lock);
    const auto information = own.message;
    guard.unlock();
    if (!information) return;
    const auto copy = messages::copy(*information);
    auto& answer = static_cast<CBCMESSAGE&>(*copy);
    answer.SockAddr = request.SockAddr;
    answer.AddrText = request.AddrText;
    answer.Port = request.Port;
    SendAnswer(answer);
}

} // namespace broadcast
