// The accepting side of dual streams: gets every socket whose peer has named the service of dual channels.
#pragma once

#include <memory>

#include "streams/core/stream_dispatcher.h"
#include "streams/dualtcpip/channels.h"
#include "streams/tcpip/socket_acceptors.h"

namespace t3iostream_dualtcpip {

// The first channel of a stream makes a chain, "DUAL TCP/IP CHANNEL_A", which goes to the dispatcher on the calling thread.
// Every later connection joins the stream that its key names, or is closed. A peer that says nothing holds the thread for a
// minute.
//
// The dispatcher must outlive the acceptor; streams may, and then get no new connections.
class CDCSR_SOCKACCEPT_T3DUAL final : public dcsd_sockaccept::CDCSD_SOCKACCEPT {
public:
    explicit CDCSR_SOCKACCEPT_T3DUAL(dcsd_stream::CDCSD_STREAM& dispatcher, const Times& times = {});
    void DispatchSockAccept(const commsocket::TSOCKET& socket) override;

private:
    class Registry;
    struct Greeting;

    // False: the socket is still the caller's.
    bool register_stream(const Greeting& greeting);
    bool attach(const Greeting& greeting);

    dcsd_stream::CDCSD_STREAM& dispatcher_;
    const Times times_;
    const std::shared_ptr<Registry> registry_;
};

} // namespace t3iostream_dualtcpip
