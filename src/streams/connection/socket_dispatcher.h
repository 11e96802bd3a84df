// The first step of every accepted connection: the peer names a service, and the acceptor of that service gets the socket.
//
//     connecting side -> accepting side   service:16 bytes        before anything else, in the clear
#pragma once

#include <utility>
#include <vector>

#include "process/identity/service_ids.h"
#include "process/locks/locks.h"
#include "streams/tcpip/socket_acceptors.h"

namespace dcsd_sockaccept_imp {

class CDCSD_SOCKACCEPT_IMP final : public dcsd_sockaccept::CDCSD_SOCKACCEPT {
public:
    // Can be called at any time. The acceptor must live longer than the dispatcher. If a service is registered twice, the later
    // acceptor is used.
    void Register(const dico_serviceid::TSERVICEID& service, dcsd_sockaccept::CDCSD_SOCKACCEPT& acceptor);

    // Waits for the peer, so each connection needs its own thread. If the peer disconnects, or names a service that nobody
    // offers, error lines are written and the socket is closed.
    void DispatchSockAccept(const commsocket::TSOCKET& socket) override;

private:
    dcsd_sockaccept::CDCSD_SOCKACCEPT* acceptor_of(const dico_serviceid::TSERVICEID& service);

    synchro::TCRITICALSECTION lock_{synchro::LockPlace::none}; // guards what follows
    std::vector<std::pair<dico_serviceid::TSERVICEID, dcsd_sockaccept::CDCSD_SOCKACCEPT*>> resolvers_;
};

} // namespace dcsd_sockaccept_imp
