// How this process reaches the kernel: the transport, and which of a redundant kernel's two networks it prefers.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "base/enumeration.h"

namespace ipc {

// Shared memory; one TCP/IP connection; two TCP/IP connections, one over each of two networks.
ENUMERATION(TTRANSPORT_KIND, std::uint8_t, IPC_SHAREDMEMORY2, IPC_TCPIP, IPC_DUALTCPIP)

// The address of the kernel on this computer.
inline constexpr std::string_view Local_Address = "127.0.0.1";

struct TTRANSPORTFLAGS {
    TTRANSPORT_KIND kind;
    bool packed; // compressed
};
// Returns what the start arguments say.
TTRANSPORTFLAGS Transport_Flags();

// Returns which of the peer's two addresses is preferred: 0 the first, 1 the second, 2 neither. The settings decide: if
// `PreferredNetAddr` is on the network (`IPMask`) of only one of the two addresses, that address is preferred. Otherwise, the
// number `PreferredNetNr` (1 or 2) decides.
std::int32_t Load_Socket_Settings(const std::string& address1, const std::string& address2);

// Writes the report of a socket failure if the category "DBG.SOCKET" is on.
void Socket_Debug(std::uint32_t ObjId, std::string_view text);

// Called once at start, before the first socket. From then on, failures are reported.
void Unit_Start();

} // namespace ipc
