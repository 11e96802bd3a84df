#include "messages/stream/stream_info.h"

#include "streams/tcpip/tcpip_streams.h"

namespace dcsp_stream_queuedmsg {

TSTREAMINFO Stream_Info(const CDCSP_STREAM_QUEUEDMSG& stream) {
    const t3streamchain::Stream_Chain& chain = stream.chain();
    TSTREAMINFO info{0, chain.TLS_Level(), chain.Certificate_Expiry(), chain.Description(), {}};
    const auto* const tcpip = dynamic_cast<const t3inputstream_tcpip::CT3INPUTSTREAM_TCPIP*>(&chain.Transport_Input());
    if (tcpip) {
        info.kind = 1;
        info.peer = tcpip->Peer_Description();
    }
    return info;
}

} // namespace dcsp_stream_queuedmsg
