#include "streams/tcpip/socket_acceptors.h"

#include <memory>

#include "streams/tcpip/tcpip_streams.h"

void dcsr_sockaccept_single::CDCSR_SOCKACCEPT_SINGLE::DispatchSockAccept(const commsocket::TSOCKET& socket) {
    dispatcher_.Dispatch_Stream(tcpip_streams::make_chain(socket));
}

void dcsr_sockaccept_raw_single::CDCSR_SOCKACCEPT_RAW_SINGLE::DispatchSockAccept(const commsocket::TSOCKET& socket) {
    dispatcher_.DispatchStream(std::make_unique<rawstream_stcpip::CRAWSTREAM_STCPIP>(socket));
}
