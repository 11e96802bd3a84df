// The ways on which a process reaches the stand-in kernel, all under its one port number. Each has a file of its own.
#pragma once

#include <memory>
#include <string>

#include "base/enumeration.h"
#include "streams/connection/transport.h"
#include "streams/core/stream_dispatcher.h"
#include "tests/kernel/ways/sockets.h"

namespace stand_in {

ENUMERATION(Way, std::uint8_t, tcpip, dual, shared_memory)

// Takes connections from its construction on. Its destructor cuts them, and waits for the threads that it has started.
class WayIn {
public:
    virtual ~WayIn() = default;

    // What leads here: the start arguments of a process, and the same for a test that connects by itself.
    virtual std::string options() const = 0;
    virtual ipc::KernelAddress address() const = 0;

    // Ends the connections that have come this way, at once and wherever they stand. The sockets are not its concern.
    virtual void cut() {}
};

// What a way gets from the kernel. Both outlive it, and no socket is handed to it any more when it is destroyed.
struct Entrance {
    dcsd_stream::CDCSD_STREAM& dispatcher; // for every new transport, on any thread; waits for the stream's header
    Sockets& sockets;
};

std::unique_ptr<WayIn> open_way(Way way, const Entrance& entrance);

std::unique_ptr<WayIn> open_tcpip(const Entrance& entrance);
// Its second network is the address that follows the kernel's own: 127.0.0.2 for 127.0.0.1.
std::unique_ptr<WayIn> open_dual(const Entrance& entrance);
std::unique_ptr<WayIn> open_shared_memory(const Entrance& entrance);

} // namespace stand_in
