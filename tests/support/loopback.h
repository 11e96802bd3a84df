// A listening socket of this computer, for tests that need a real connection.
#pragma once

#include <stdexcept>

#include "process/identity/service_ids.h"
#include "streams/sockets/tcp_sockets.h"

class Loopback {
public:
    Loopback() {
        const auto chosen = dico_commsock::CreateListenSocket(listener_, 0);
        if (!chosen) throw std::runtime_error("cannot listen");
        port_ = *chosen;
    }
    ~Loopback() { commsocket::CloseSocketCon(listener_); }
    Loopback(const Loopback&) = delete;
    Loopback& operator=(const Loopback&) = delete;

    std::int32_t port() const { return port_; }

    // Waits for the next connection.
    commsocket::TSOCKET accept() const {
        commsocket::TSOCKET client;
        if (!commsocket::WaitForClient(listener_, client)) throw std::runtime_error("no connection");
        dico_commsock::Set_No_Delay(client, true);
        return client;
    }
    // A connection for streams: the service that the peer names first must be that of single streams.
    commsocket::TSOCKET accept_stream() const {
        const commsocket::TSOCKET client = accept();
        dico_serviceid::TSERVICEID service{};
        if (!dico_commsock::Receive_Exact(client, service) || service != dico_serviceid::SOCKET_T3_SINGLE) {
            throw std::runtime_error("another service is wanted");
        }
        return client;
    }

private:
    commsocket::TSOCKET listener_;
    std::int32_t port_ = 0;
};
