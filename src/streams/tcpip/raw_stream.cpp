#include "streams/tcpip/raw_stream.h"

#include "base/errors.h"
#include "streams/sockets/tcp_sockets.h"

namespace rawstream_stcpip {

using commsocket::TSHUTDOWNMODE;

void CRAWSTREAM_STCPIP::require(bool moved) const {
    if (moved) return;
    commsocket::ShutdownSocketCon(socket_, TSHUTDOWNMODE::SH_BOTH);
    throw errors::END_ERROR("the connection has ended");
}

void CRAWSTREAM_STCPIP::Read(std::span<std::uint8_t> buffer) { require(dico_commsock::Receive_Exact(socket_, buffer)); }

void CRAWSTREAM_STCPIP::Write(std::span<const std::uint8_t> data) { require(dico_commsock::Send_All(socket_, data)); }

void CRAWSTREAM_STCPIP::Shutdown() { commsocket::ShutdownSocketCon(socket_, TSHUTDOWNMODE::SH_OUT); }

std::string CRAWSTREAM_STCPIP::Description() const {
    return "TCP/IP Client IP Address: " + commsocket::Peer_Address_Image(socket_);
}

void CRAWSTREAM_STCPIP::Close() { commsocket::CloseSocketCon(socket_); }

} // namespace rawstream_stcpip
