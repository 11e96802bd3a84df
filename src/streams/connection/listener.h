// Listens on a TCP port, on all addresses of the computer, for connections from other processes of the system.
//
// The listener's thread only accepts. Each connection then gets a thread of the small pool. So a caller that sends nothing
// delays nobody else, and an error ends only the connection where it occurs.
//
// Callers cannot use up what the process needs for its databases. A new connection is closed at once if its descriptor is in
// the last quarter of the process's descriptors, or if about 500 threads are already working for connections.
//
// After three failed accepts in a row, the socket is created again, on the same port. If that fails ten times, the process ends
// with code 1. A lack of descriptors does not count as a failure: callers can cause it, and it ends when they disconnect.
#pragma once

#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <mutex>
#include <optional>

#include "platform/thread.h"
#include "streams/tcpip/socket_acceptors.h"

namespace ipc::server {

// Called at start. Registers the unit's debug category.
void Unit_Start();

class TLISTENER {
public:
    // The dispatcher must live longer than the connections that it gets. The thread waits for `pause` after each failure.
    explicit TLISTENER(dcsd_sockaccept::CDCSD_SOCKACCEPT& dispatcher, std::chrono::milliseconds pause = std::chrono::seconds(1))
        : Dispatcher_(dispatcher), pause_(pause) {}
    ~TLISTENER() { Stop_Listener(); }
    TLISTENER(const TLISTENER&) = delete;
    TLISTENER& operator=(const TLISTENER&) = delete;

    // Call it only once. Returns the port, which the system chooses for 0. Returns nothing when the listener cannot be started.
    std::optional<std::int32_t> Start_Listener(std::int32_t port);
    // Closes the port and waits for the thread. Accepted connections continue.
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

    std::mutex lock_; // guards what follows; the listener's thread reads the socket without it, as no other thread replaces it
    std::condition_variable stopping_;
    commsocket::TSOCKET Listen_Socket_;
    bool Stop_ = false;
};

} // namespace ipc::server
