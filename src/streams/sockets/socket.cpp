#include "streams/sockets/socket.h"

#include <optional>
#include <utility>

#include "base/checked.h"
#include "foundation/text/numbers/image.h"
#include "platform/network/socket_error.h"

namespace commsocket {

using namespace platform::socket_error;
using platform::EndPoint;
using platform::Transferred;

namespace {

// Returns true when the call has succeeded. Otherwise, reports the failure.
bool check(int error, std::string_view call, const TSOCKET& socket, const Error_Sink& sink = nullptr) {
    if (error) Report_Error(std::string(call) + " '" + Socket_Image(socket) + "' - ", error, socket.ObjId, sink);
    return !error;
}

std::optional<EndPoint> end_point(std::string_view call, const std::string& host, std::int32_t port, std::uint32_t ObjId) {
    const auto found = platform::find_address(host);
    if (found.error) {
        Report_Error(std::string(call) + " (gethostbyname) host name error - '" + host + "' - ", found.error, ObjId);
        return std::nullopt;
    }
    return EndPoint(found.value, checked::to<std::uint16_t>(port));
}

TTRANSFER transfer(const Transferred& moved, std::string_view call, const TSOCKET& socket, const Error_Sink& sink = nullptr) {
    if (!check(moved.error, std::string(call) + " error", socket, sink)) return {};
    if (moved.count > 0) return {moved.count, false, true};
    Report_Error(std::string(call) + " - disconnect '" + Socket_Image(socket) + "' - ", 0, socket.ObjId, sink);
    return {0, true, true};
}

NonBlockingTransfer non_blocking(const Transferred& moved, std::string_view call, const TSOCKET& socket) {
    if (moved.error == would_block) return {{0, false, true}, true};
    return {transfer(moved, call, socket)};
}

} // namespace

bool OpenSocketCon(TSOCKET& socket) {
    const auto kind = socket.Kind == TSOCKETKIND::ST_TCP ? platform::SocketKind::STREAM : platform::SocketKind::DATAGRAM;
    return check(socket.Handle.open(kind), "Socket error", socket);
}

bool CloseSocketCon(const TSOCKET& socket) { return check(socket.Handle.close(), "closesocket error", socket); }

bool ShutdownSocketCon(const TSOCKET& socket, TSHUTDOWNMODE mode) {
    return check(socket.Handle.shutdown(mode), "shutdown error", socket);
}

bool Connect(const TSOCKET& socket) {
    const auto peer = end_point("connect", std::string(std::string_view(socket.Host)), socket.Port, socket.ObjId);
    return peer && check(socket.Handle.connect(*peer), "connect error", socket);
}

bool BindSocketCon(TSOCKET& socket, std::string_view host, std::int32_t port, bool reuse) {
    socket.Port = port;
    socket.Host = krvu::sbutf8::BOUNDED_200(host);
    const TOPTION option{.Name = TOPTIONNAME::REUSE_ADDRESS, .Enabled = true};
    if (reuse && !check(platform::set_option(socket.Handle, TSOCKETLEVEL::SOCKET_LEVEL, option),
                        "setsockopt error SO_REUSEADDR", socket)) {
        return false;
    }
    const auto own =
        host.empty() ? EndPoint(0, checked::to<std::uint16_t>(port)) : end_point("bind", std::string(host), port, socket.ObjId);
    return own && check(socket.Handle.bind(*own), "bind error", socket);
}

bool Listen(const TSOCKET& socket) { return check(socket.Handle.listen(5), "listen error", socket); }

bool WaitForClient(const TSOCKET& listener, TSOCKET& client, int* error) {
    EndPoint peer;
    const int result = listener.Handle.accept(client.Handle, peer);
    if (error) *error = result;
    if (!check(result, "accept error", listener)) return false;
    client.Host = krvu::sbutf8::BOUNDED_200(Address_Image(peer.address()));
    client.Port = peer.port();
    client.Kind = TSOCKETKIND::ST_TCP;
    client.ObjId = listener.ObjId;
    return true;
}

TTRANSFER Receive(const TSOCKET& socket, std::span<std::uint8_t> buffer, const Error_Sink& sink) {
    const Transferred received = socket.Handle.receive(buffer);
    if (received.error == would_block) return {0, false, true};
    return transfer(received, "recv", socket, sink);
}

TTRANSFER Send(const TSOCKET& socket, std::span<const std::uint8_t> bytes, const Error_Sink& sink) {
    Transferred sent = socket.Handle.send(bytes);
    if (sent.error == would_block) sent.error = timed_out;
    return transfer(sent, "send", socket, sink);
}

NonBlockingTransfer Receive_Non_Blocking(const TSOCKET& socket, std::span<std::uint8_t> buffer) {
    return non_blocking(socket.Handle.receive(buffer), "recv", socket);
}

NonBlockingTransfer Send_Non_Blocking(const TSOCKET& socket, std::span<const std::uint8_t> bytes) {
    return non_blocking(socket.Handle.send(bytes), "send", socket);
}

Datagram RecvFromSocketCon(const TSOCKET& socket, std::span<std::uint8_t> buffer, TDGRAMSOURCE& source) {
    EndPoint sender;
    const Transferred received = socket.Handle.receive_from(buffer, sender);
    if (!check(received.error, "recvfrom error", socket)) return {};
    source = {sender.bytes(), krvu::sbutf8::BOUNDED_200(Address_Image(sender.address())), sender.port()};
    return {received.count, true};
}

bool Send_To(const TSOCKET& socket, std::span<const std::uint8_t> datagram, const EndPoint::Bytes& address) {
    return check(socket.Handle.send_to(datagram, EndPoint(address)), "sendto error", socket);
}

bool Send_To_Host(const TSOCKET& socket, std::span<const std::uint8_t> datagram, const std::string& host, std::int32_t port) {
    const auto receiver = end_point("sendto", host, port, socket.ObjId);
    if (!receiver) return false;
    const int error = socket.Handle.send_to(datagram, *receiver);
    if (error) Report_Error("sendto error '" + host + ":" + number::decimal(port) + "' - ", error, socket.ObjId);
    return !error;
}

bool Send_Broadcast(const TSOCKET& socket, std::span<const std::uint8_t> datagram, std::int32_t port) {
    return Send_To(socket, datagram, EndPoint(platform::broadcast_address, checked::to<std::uint16_t>(port)).bytes());
}

Selected Select_Socket(const TSOCKET& socket, TSELECTMODE mode, std::chrono::milliseconds timeout) {
    platform::SocketWait wait{socket.Handle, mode};
    const Transferred ready = platform::wait_for({&wait, 1}, timeout);
    if (!check(ready.error, "select error", socket)) return {};
    return {ready.count > 0, true};
}

Selected Select_Set(TSOCKETSET& read, TSOCKETSET& write, std::chrono::milliseconds timeout) {
    const std::pair<TSOCKETSET&, TSELECTMODE> sets[] = {{read, TSELECTMODE::CHECKREAD}, {write, TSELECTMODE::CHECKWRITE}};
    std::vector<platform::SocketWait> waits;
    for (const auto& [set, mode] : sets) {
        if (!set.Used) continue;
        for (const TSOCKET& socket : set.Sockets) waits.push_back({socket.Handle, mode});
    }
    const Transferred ready = platform::wait_for(waits, timeout);
    auto wait = waits.begin();
    for (const auto& [set, mode] : sets) {
        if (!set.Used) continue;
        set.Ready.clear();
        for (std::size_t i = 0; i < set.Sockets.size(); ++i) set.Ready.push_back((wait++)->ready);
    }
    if (!ready.error) return {ready.count > 0, true};
    Report_Error("select error - ", ready.error, (read.Used ? read : write).Sockets.at(0).ObjId);
    return {};
}

namespace {

template <class Name>
bool check_named(int error, std::string_view call, Name name, const TSOCKET& socket) {
    return !error || check(error, std::string(call) + " (" + std::string(enumeration::image(name)) + ")", socket);
}

} // namespace

bool Set_Socket_Option(const TSOCKET& socket, TSOCKETLEVEL level, const TOPTION& option) {
    if (option.Name == TOPTIONNAME::KEEP_INIT) return false;
    return check_named(platform::set_option(socket.Handle, level, option), "Setsockopt error", option.Name, socket);
}

bool Get_Socket_Option(const TSOCKET& socket, TSOCKETLEVEL level, TOPTION& option) {
    if (option.Name == TOPTIONNAME::KEEP_INIT) return false;
    return check_named(platform::get_option(socket.Handle, level, option), "Getsockopt error", option.Name, socket);
}

bool Io_Control(const TSOCKET& socket, TIOCTLREQUEST& request) {
    return check_named(platform::control(socket.Handle, request), "ioctlsocket error", request.Name, socket);
}

} // namespace commsocket
