// How a process and the kernel of its computer create their two channels. B is "Global\KRV_SHM_NRCLIENT_3F88...9D81_" and the
// kernel's port:
//
//     kernel    keeps the mapping B, whose first four bytes are a counter, and the event BE
//     client    draws the next number n from the counter, creates the event B_nSC_INIT, sets BE
//     kernel    creates the channels B_nSC (to the client) and B_nCS with its own objects, sets B_nSC_INIT
//     client    opens both channels, creates its own objects, opens the kernel's, sets B_nCS_INIT
//     kernel    opens the client's objects
//
// Each side waits five seconds for the other one.
#pragma once

#include <cstdint>
#include <list>
#include <memory>
#include <mutex>

#include "platform/shared/shared_objects.h"
#include "platform/thread.h"
#include "streams/core/stream_chain.h"
#include "streams/core/stream_dispatcher.h"
#include "streams/shmem/channel_streams.h"

namespace shmem_rendezvous {

// The client's side. Returns null when no kernel serves the port or the kernel does not answer in time; this is not reported.
std::unique_ptr<t3streamchain::Stream_Chain> connect(std::int32_t port);

// The kernel's side: serves the port until it is destroyed, each client on its own thread.
class Acceptor {
public:
    // The dispatcher gets every new connection, and must live longer than the acceptor. Throws PROGRAM_ERROR when the objects
    // cannot be created.
    Acceptor(std::int32_t port, dcsd_stream::CDCSD_STREAM& dispatcher);
    // Aborts all connections, and waits until the dispatcher has returned for each of them.
    ~Acceptor();
    Acceptor(const Acceptor&) = delete;
    Acceptor& operator=(const Acceptor&) = delete;

    // Aborts every connection that has been made so far.
    void abort_connections();

private:
    struct Client {
        platform::Thread thread;
        const platform::SharedEvent* awaited = nullptr; // the event for which its thread is waiting
        std::weak_ptr<shmem2_streams::Channels> channels;
        bool served = false;
    };

    void serve_clients(std::uint32_t last_number);
    void serve(Client& client, std::uint32_t number);
    std::unique_ptr<t3streamchain::Stream_Chain> meet(Client& client, std::uint32_t number);
    bool wait_for(Client& client, const platform::SharedEvent& ready);

    const std::int32_t port_;
    dcsd_stream::CDCSD_STREAM& dispatcher_;
    std::unique_ptr<platform::Mapping> mapping_;
    std::unique_ptr<platform::View> counter_;
    std::unique_ptr<platform::SharedEvent> wake_up_;
    platform::Thread thread_;

    std::mutex lock_; // guards what follows, and the records in the list
    std::list<Client> clients_;
    bool ending_ = false;
};

} // namespace shmem_rendezvous
