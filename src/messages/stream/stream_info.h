// What diagnostics report about the connection below a message stream.
#pragma once

#include <cstdint>
#include <string>

#include "messages/stream/queued_message_stream.h"
#include "streams/dualtcpip/channels.h"

namespace dcsp_stream_queuedmsg {

struct TSTREAMINFO {
    std::uint8_t kind = 0; // 1: one TCP/IP connection; 2: the dual stream; 0: another transport
    tls_params::TTLSLEVEL TLS_Level = tls_params::TTLSLEVEL::TLSL_NONE;
    nrcalendar::TTIME Certificate_Expiry = 0.0;
    std::string Description;
    std::string peer; // kind 1: its address

    // Only for kind 2. Only the accepting side has the addresses. A channel that has just become silent still counts as up.
    t3iostream_dualtcpip::PerChannel<std::string> channel_peer{};
    t3iostream_dualtcpip::PerChannel<bool> channel_up{};
};

TSTREAMINFO Stream_Info(const CDCSP_STREAM_QUEUEDMSG& stream);

} // namespace dcsp_stream_queuedmsg
