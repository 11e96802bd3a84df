// A listening TCP socket on this computer, for tests that need a real connection.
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
    // Waits for the next connection and reads the service id that the peer sends first. Throws unless it is the id of single
    // TCP/IP streams.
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
