// A TCP port on which other processes of the system reach this one, on all addresses of the computer.
//
// The listener's thread only accepts. Each connection goes to a thread of the small pool, so that a caller who says nothing
// holds up nobody, and whatever fails there ends that connection alone. The last quarter of the process's descriptors is not
// for callers: a connection that reaches into it is closed at once.
//
// After three failed accepts in a row the socket is made anew, on the same port. When that fails ten times, the process ends
// with code 1. A lack of descriptors is no such failure: callers can bring it about, and it passes when they go.
#pragma once

#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <mutex>
#include <optional>

#include "platform/thread.h"
#include "streams/tcpip/socket_acceptors.h"

namespace ipc::server {

// Start of the unit: registers its debug category.
void Unit_Start();

class TLISTENER {
public:
    // The dispatcher must outlive the connections that it gets. `pause` follows each failure.
    explicit TLISTENER(dcsd_sockaccept::CDCSD_SOCKACCEPT& dispatcher, std::chrono::milliseconds pause = std::chrono::seconds(1))
        : Dispatcher_(dispatcher), pause_(pause) {}
    ~TLISTENER() { Stop_Listener(); }
    TLISTENER(const TLISTENER&) = delete;
    TLISTENER& operator=(const TLISTENER&) = delete;

    // Once. Gives the port, which the system chooses for 0; none when it cannot be had.
    std::optional<std::int32_t> Start_Listener(std::int32_t port);
    // Closes the port and waits for the thread. Accepted connections go on.
    void Stop_Listener();

private:
    void ListenTcpIPClients_Tsk();
    void accept_connections();
    void hand_over(commsocket::TSOCKET client);
    void listen_again();
    bool replace_socket();
    bool stopped();
    void pause();

    dcsd_sockaccept::CDCSD_SOCKACCEPT& Dispatcher_;
    const std::chrono::milliseconds pause_;
    std::int32_t port_ = 0;
    platform::Thread Listener_Task_;

    std::mutex lock_; // guards what follows; the listener's thread reads the socket without it, as nobody else replaces it
    std::condition_variable stopping_;
    commsocket::TSOCKET Listen_Socket_;
    bool Stop_ = false;
};

} // namespace ipc::server
