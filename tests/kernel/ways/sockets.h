// The stand-in kernel's listening sockets: one port on one or more addresses.
//
// Each accepted socket gets a thread. The thread switches off the delay of small packets, reads the service id that the peer
// sends first, and passes the socket to the acceptor for that service.
#pragma once

#include <cstdint>
#include <list>
#include <map>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "process/identity/service_ids.h"
#include "streams/sockets/socket.h"
#include "streams/tcpip/socket_acceptors.h"

namespace stand_in {

class Sockets {
public:
    // Port 0 selects a free port. The constructor and `listen_also` throw std::runtime_error when they cannot listen on the
    // address.
    Sockets(std::string address, std::int32_t port);
    ~Sockets() { close(); }
    Sockets(const Sockets&) = delete;
    Sockets& operator=(const Sockets&) = delete;

    const std::string& address() const { return address_; } // the first one
    std::int32_t port() const { return port_; }

    void listen_also(const std::string& address);
    // The acceptor must live until `close`.
    void serve(const dico_serviceid::TSERVICEID& service, dcsd_sockaccept::CDCSD_SOCKACCEPT& acceptor);

    // Shuts down every socket that has been accepted so far, and keeps listening.
    void cut();
    // Stops listening, shuts down every accepted socket, and waits until no acceptor is running.
    void close();

private:
    struct Accepted {
        commsocket::TSOCKET socket;
        std::jthread thread{};
        bool handed_on = false;
    };

    void accept_connections(const commsocket::TSOCKET& listener);
    void hand_on(Accepted& accepted);

    const std::string address_;
    std::int32_t port_;
    std::vector<commsocket::TSOCKET> listeners_;
    std::vector<std::jthread> accepting_;

    std::mutex lock_; // guards what follows
    std::map<dico_serviceid::TSERVICEID, dcsd_sockaccept::CDCSD_SOCKACCEPT*> acceptors_;
    std::list<Accepted> accepted_;
};

} // namespace stand_in
