// How a client reaches the kernel.
#pragma once

#include <cstdint>

#include "foundation/enumeration.h"

namespace ipc {

// Shared memory, one TCP/IP connection, or one over each of two networks.
ENUMERATION(TTRANSPORT_KIND, std::uint8_t, IPC_SHAREDMEMORY2, IPC_TCPIP, IPC_DUALTCPIP)

} // namespace ipc
