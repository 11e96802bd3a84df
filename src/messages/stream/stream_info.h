// What diagnostics say about the connection below a message stream.
#pragma once

#include <cstdint>
#include <string>

#include "messages/stream/queued_message_stream.h"

namespace dcsp_stream_queuedmsg {

struct TSTREAMINFO {
    std::uint8_t kind = 0; // 1: one TCP/IP connection; 0: another transport
    tls_params::TTLSLEVEL TLS_Level = tls_params::TTLSLEVEL::TLSL_NONE;
    nrcalendar::TTIME Certificate_Expiry = 0.0;
    std::string Description;
    std::string peer; // kind 1: its address
};

TSTREAMINFO Stream_Info(const CDCSP_STREAM_QUEUEDMSG& stream);

} // namespace dcsp_stream_queuedmsg
