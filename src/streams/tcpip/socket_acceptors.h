// The acceptors of the different kinds of connections. The peer of an accepted socket names a service, and the socket
// dispatcher gives the socket to the acceptor of that service.
//
// An acceptor takes over the socket and passes the connection on to its own dispatcher, on the calling thread. Several threads
// may call it at the same time. If that dispatcher throws, the caller gets the exception, and the connection is closed.
#pragma once

#include "streams/core/stream_dispatcher.h"
#include "streams/sockets/socket.h"
#include "streams/tcpip/raw_stream.h"

namespace dcsd_sockaccept {

class CDCSD_SOCKACCEPT {
public:
    virtual ~CDCSD_SOCKACCEPT() = default;
    virtual void DispatchSockAccept(const commsocket::TSOCKET& socket) = 0;
};

} // namespace dcsd_sockaccept

// The dispatcher of an acceptor must live longer than the acceptor.
namespace dcsr_sockaccept_single {

// For connections with a stream header, over one network.
class CDCSR_SOCKACCEPT_SINGLE final : public dcsd_sockaccept::CDCSD_SOCKACCEPT {
public:
    explicit CDCSR_SOCKACCEPT_SINGLE(dcsd_stream::CDCSD_STREAM& dispatcher) : dispatcher_(dispatcher) {}
    void DispatchSockAccept(const commsocket::TSOCKET& socket) override;

private:
    dcsd_stream::CDCSD_STREAM& dispatcher_;
};

} // namespace dcsr_sockaccept_single

namespace dcsr_sockaccept_raw_single {

class CDCSR_SOCKACCEPT_RAW_SINGLE final : public dcsd_sockaccept::CDCSD_SOCKACCEPT {
public:
    explicit CDCSR_SOCKACCEPT_RAW_SINGLE(dcsd_rawstream::CDCSD_RAWSTREAM& dispatcher) : dispatcher_(dispatcher) {}
    void DispatchSockAccept(const commsocket::TSOCKET& socket) override;

private:
    dcsd_rawstream::CDCSD_RAWSTREAM& dispatcher_;
};

} // namespace dcsr_sockaccept_raw_single
