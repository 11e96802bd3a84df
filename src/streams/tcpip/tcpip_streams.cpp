#include "streams/tcpip/tcpip_streams.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <utility>

#include "base/errors.h"
#include "foundation/text/numbers/image.h"
#include "platform/network/socket_options.h"
#include "streams/sockets/tcp_sockets.h"

namespace t3sharedsocket {

struct TSHAREDSOCKET::Owner {
    explicit Owner(const commsocket::TSOCKET& connected) : socket(connected) {}
    // Closes the socket explicitly, because other copies of the descriptor may still exist.
    ~Owner() { socket.Handle.close(); }
    Owner(const Owner&) = delete;
    Owner& operator=(const Owner&) = delete;

    const commsocket::TSOCKET socket;
    std::atomic<bool> aborted = false;
};

TSHAREDSOCKET::TSHAREDSOCKET(const commsocket::TSOCKET& socket) : owner_(std::make_shared<Owner>(socket)) {}

const commsocket::TSOCKET& TSHAREDSOCKET::Socket() const {
    if (!owner_) throw errors::PROGRAM_ERROR("the stream has released its socket");
    return owner_->socket;
}

void TSHAREDSOCKET::Abort() const {
    if (!owner_ || owner_->aborted.exchange(true)) return;
    // Failures are not reported here: the connection may have ended already, and some callers hold locks under which no line
    // may be written.
    const platform::Socket& socket = owner_->socket.Handle;
    platform::set_option(socket, platform::SocketLevel::SOCKET_LEVEL,
                         {.Name = platform::SocketOptionName::LINGER, .Enabled = true});
    socket.shutdown(platform::ShutdownMode::SH_BOTH);
}

bool TSHAREDSOCKET::Aborted() const { return owner_ && owner_->aborted; }

} // namespace t3sharedsocket

namespace t3inputstream_tcpip {

using t3inputstream::TDATABLOCK;

namespace {

TDATABLOCK failure(std::string_view text) { return {{}, std::make_unique<CT3INPUTSTREAMEXCEPTION_SOCKETERROR>(text)}; }

} // namespace

CT3INPUTSTREAM_TCPIP::CT3INPUTSTREAM_TCPIP(t3sharedsocket::TSHAREDSOCKET socket)
    : socket_(std::move(socket)), peer_(commsocket::Peer_Address_Image(socket_.Socket())) {}

TDATABLOCK CT3INPUTSTREAM_TCPIP::fetch() {
    for (;;) {
        const commsocket::Selected selected =
            commsocket::Select_Socket(socket_.Socket(), commsocket::TSELECTMODE::CHECKREAD, std::chrono::seconds(1));
        if (!selected.Success) return failure("");
        if (selected.Ready) return receive();
        if (socket_.Aborted()) return {};
    }
}

TDATABLOCK CT3INPUTSTREAM_TCPIP::receive() {
    if (was_full_) buffer_.resize(std::min<std::size_t>(2 * buffer_.size(), 64'000));
    std::string report;
    const commsocket::TTRANSFER received =
        commsocket::Receive(socket_.Socket(), buffer_, [&](std::string_view text) { report = text; });
    if (!received.Success) return socket_.Aborted() ? TDATABLOCK{} : failure(report);
    was_full_ = received.Count == buffer_.size();
    return {std::span(buffer_).first(received.Count), nullptr};
}

} // namespace t3inputstream_tcpip

namespace t3outputstream_tcpip {

void CT3OUTPUTSTREAM_TCPIP::Write(std::span<const std::uint8_t> data) {
    broken_ = broken_ || !dico_commsock::Send_All(socket_.Socket(), data, [this](std::string_view text) {
                  // After an abort, a failure is expected.
                  if (!socket_.Aborted()) commsocket::Report_Error(text, 0, socket_.Socket().ObjId);
              });
}

bool CT3OUTPUTSTREAM_TCPIP::Takes_At_Once(std::size_t count) const {
    constexpr std::size_t always_free = 4096; // a socket that is ready for writing has at least this much room
    if (count > always_free) return false;
    using namespace std::chrono_literals;
    return commsocket::Select_Socket(socket_.Socket(), commsocket::TSELECTMODE::CHECKWRITE, 0ms).Ready;
}

void CT3OUTPUTSTREAM_TCPIP::Close() {
    const commsocket::TSOCKET& socket = socket_.Socket();
    const int error = socket.Handle.shutdown(commsocket::TSHUTDOWNMODE::SH_OUT);
    if (error != 0 && !socket_.Aborted())
        commsocket::Report_Error("shutdown error '" + commsocket::Socket_Image(socket) + "' - ", error, socket.ObjId);
}

} // namespace t3outputstream_tcpip

namespace tcpip_streams {

std::unique_ptr<t3streamchain::Stream_Chain> make_chain(const commsocket::TSOCKET& connected) {
    const t3sharedsocket::TSHAREDSOCKET socket(connected);
    return std::make_unique<t3streamchain::Stream_Chain>(std::make_unique<t3inputstream_tcpip::CT3INPUTSTREAM_TCPIP>(socket),
                                                         std::make_unique<t3outputstream_tcpip::CT3OUTPUTSTREAM_TCPIP>(socket),
                                                         "TCP/IP {" + std::string(std::string_view(connected.Host)) + ":" +
                                                             number::decimal(connected.Port) + "}");
}

} // namespace tcpip_streams
