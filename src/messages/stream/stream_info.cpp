#include "messages/stream/stream_info.h"

#include "streams/dualtcpip/dual_streams.h"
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
    if (const auto* const dual = dynamic_cast<const t3iostream_dualtcpip::CT3INPUTSTREAM_DTCPIP*>(&chain.Transport_Input())) {
        info.kind = 2;
        for (const auto channel : t3iostream_dualtcpip::both_channels) info.channel_peer[channel] = dual->Channel_Peer(channel);
        info.channel_up = dual->Channels_Up();
    }
    return info;
}

} // namespace dcsp_stream_queuedmsg
