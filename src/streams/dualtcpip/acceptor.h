// The accepting side of dual streams: gets every socket whose peer has named the service of dual channels.
#pragma once

#include <memory>

#include "streams/core/stream_dispatcher.h"
#include "streams/dualtcpip/channels.h"
#include "streams/tcpip/socket_acceptors.h"

namespace t3iostream_dualtcpip {

// The first channel of a stream creates a chain, "DUAL TCP/IP CHANNEL_A", which goes to the dispatcher on the calling thread.
// Every later connection sends a key and joins the stream with this key. If there is no such stream, the connection is closed.
// A peer that sends nothing blocks the thread for a minute.
//
// The dispatcher must live longer than the acceptor. Streams may live longer than the acceptor, but then get no new
// connections.
class CDCSR_SOCKACCEPT_T3DUAL final : public dcsd_sockaccept::CDCSD_SOCKACCEPT {
public:
    explicit CDCSR_SOCKACCEPT_T3DUAL(dcsd_stream::CDCSD_STREAM& dispatcher, const Times& times = {});
    void DispatchSockAccept(const commsocket::TSOCKET& socket) override;

private:
    class Registry;
    struct Greeting;

    // Both functions return false when they have not taken over the socket.
    bool register_stream(const Greeting& greeting);
    bool attach(const Greeting& greeting);

    dcsd_stream::CDCSD_STREAM& dispatcher_;
    const Times times_;
    const std::shared_ptr<Registry> registry_;
};

} // namespace t3iostream_dualtcpip
