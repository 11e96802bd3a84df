#include "streams/sockets/tcp_sockets.h"

#include <chrono>

#include "values/lines.h"

namespace dico_commsock {

using namespace commsocket;

namespace {

// Waits for data or the end of the connection. Returns false when the socket fails or `stop` is set.
bool wait_for_data(const TSOCKET& socket, const std::atomic<bool>& stop) {
    for (;;) {
        const Selected selected = Select_Socket(socket, TSELECTMODE::CHECKREAD, std::chrono::seconds(1));
        if (!selected.Success || stop) return false;
        if (selected.Ready) return true;
    }
}

// Fills the buffer with as many receives as necessary. Before each one, `wait` decides whether to continue.
template <class Wait>
bool receive_all(const TSOCKET& socket, std::span<std::uint8_t> buffer, Wait wait) {
    while (!buffer.empty()) {
        if (!wait()) return false;
        const TTRANSFER received = Receive(socket, buffer);
        if (!received.Success || received.Disconnected) return false;
        buffer = buffer.subspan(received.Count);
    }
    return true;
}

} // namespace

std::optional<std::int32_t> CreateListenSocket(TSOCKET& socket, std::int32_t port) {
    socket.Kind = TSOCKETKIND::ST_TCP;
    if (!OpenSocketCon(socket)) return std::nullopt;
    if (BindSocketCon(socket, "", port, true) && Listen(socket)) return Local_Port(socket.Handle);
    CloseSocketCon(socket);
    return std::nullopt;
}

bool ConnectSocket(std::string_view host, TSOCKET& socket, std::int32_t port) {
    socket.Host = krvu::sbutf8::BOUNDED_200(host);
    if (port <= 0) {
        cono::Put_Line("OpenAndConnectSocket INTERNAL ERROR 05ee8ea3-851e-4b4e-8f7d-75182d13415b", cono::Line_Kind::E);
        return false;
    }
    socket.Port = port;
    return Connect(socket);
}

bool OpenAndConnectSocket(std::string_view host, TSOCKET& socket, std::int32_t port) {
    socket.Kind = TSOCKETKIND::ST_TCP;
    if (!OpenSocketCon(socket)) return false;
    if (ConnectSocket(host, socket, port)) return true;
    CloseSocketCon(socket);
    return false;
}

bool Set_No_Delay(const TSOCKET& socket, bool enabled) {
    return Set_Socket_Option(socket, TSOCKETLEVEL::IP_PROTOCOL_FOR_TCP_LEVEL,
                             {.Name = TOPTIONNAME::NO_DELAY, .Enabled = enabled});
}

void notice_lost_peer(const TSOCKET& socket) {
    Set_Socket_Option(socket, TSOCKETLEVEL::SOCKET_LEVEL, {.Name = TOPTIONNAME::KEEP_ALIVE, .Enabled = true});
}

void keep_unsent_bytes_few(const TSOCKET& socket, std::size_t bytes) {
    platform::limit_unsent(socket.Handle, static_cast<int>(bytes));
}

bool Send_All(const TSOCKET& socket, std::span<const std::uint8_t> bytes, const commsocket::Error_Sink& sink) {
    while (!bytes.empty()) {
        const TTRANSFER sent = Send(socket, bytes, sink);
        if (!sent.Success || sent.Disconnected) return false;
        bytes = bytes.subspan(sent.Count);
    }
    return true;
}

bool Receive_Exact(const TSOCKET& socket, std::span<std::uint8_t> buffer) {
    return receive_all(socket, buffer, [] { return true; });
}

bool Receive_Exact_Abortable(const TSOCKET& socket, const std::atomic<bool>& stop, std::span<std::uint8_t> buffer) {
    return receive_all(socket, buffer, [&] { return wait_for_data(socket, stop); });
}

std::size_t Receive_Some_Abortable(const TSOCKET& socket, const std::atomic<bool>& stop, std::span<std::uint8_t> buffer) {
    return wait_for_data(socket, stop) ? Receive(socket, buffer).Count : 0;
}

} // namespace dico_commsock
