// The transports over which a process can reach the stand-in kernel, here called ways. All use the kernel's one port number.
// Each is implemented in a file of its own.
#pragma once

#include <memory>
#include <string>

#include "base/enumeration.h"
#include "streams/connection/transport.h"
#include "streams/core/stream_dispatcher.h"
#include "tests/kernel/ways/sockets.h"

namespace stand_in {

ENUMERATION(Way, std::uint8_t, tcpip, dual, shared_memory)

// Accepts connections over one transport as soon as it is constructed. The destructor cuts them, and waits for the threads that
// the object has started.
class WayIn {
public:
    virtual ~WayIn() = default;

    // How to connect to the kernel over this transport: `options` are the start arguments for a process, `address` is for a
    // test that connects by itself.
    virtual std::string options() const = 0;
    virtual ipc::KernelAddress address() const = 0;

    // Cuts the connections over this transport at once, in whatever state they are. `Sockets::cut` shuts down their sockets.
    virtual void cut() {}
};

// What the kernel provides to a `WayIn`. Both objects live longer than the `WayIn`, and `sockets` is closed before the `WayIn`
// is destroyed.
struct Entrance {
    dcsd_stream::CDCSD_STREAM& dispatcher; // gets each new connection, on any thread; waits for the header
    Sockets& sockets;
};

std::unique_ptr<WayIn> open_way(Way way, const Entrance& entrance);

std::unique_ptr<WayIn> open_tcpip(const Entrance& entrance);
// The second network of the dual connection uses the address after the kernel's own: 127.0.0.2 for 127.0.0.1.
std::unique_ptr<WayIn> open_dual(const Entrance& entrance);
std::unique_ptr<WayIn> open_shared_memory(const Entrance& entrance);

} // namespace stand_in
