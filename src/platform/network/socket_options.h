// Socket options by name. Each option uses only some of the fields of `SocketOption`.
//
//     set_option(socket, SocketLevel::IP_PROTOCOL_FOR_TCP_LEVEL, {.Name = SocketOptionName::NO_DELAY, .Enabled = true});
#pragma once

#include <cstdint>
#include <string>

#include "base/enumeration.h"
#include "platform/network/socket.h"

namespace platform {

ENUMERATION(SocketOptionName, std::uint8_t, KEEP_ALIVE, REUSE_ADDRESS, BROADCAST, SEND_BUFFER, RECEIVE_BUFFER, LINGER,
            KEEP_INIT, NO_DELAY, ADD_MEMBERSHIP, DROP_MEMBERSHIP, MULTICAST_IF, MULTICAST_TTL, MULTICAST_LOOP, RECEIVTIMEOUT,
            SENDTIMEOUT)

struct SocketOption {
    SocketOptionName Name;
    bool Enabled = false;          // KEEP_ALIVE, REUSE_ADDRESS, BROADCAST, NO_DELAY, MULTICAST_LOOP, LINGER
    std::int32_t Seconds = 0;      // LINGER
    std::int32_t Size = 0;         // SEND_BUFFER, RECEIVE_BUFFER: bytes
    std::int32_t Time_To_Live = 0; // MULTICAST_TTL: 0 to 255
    std::int32_t Timeout = 0;      // RECEIVTIMEOUT, SENDTIMEOUT: milliseconds, 0 for no limit
    // Addresses in dotted form.
    std::string Multicast_Address{}; // ADD_MEMBERSHIP, DROP_MEMBERSHIP: the group
    std::string Local_Interface{};   // ADD_MEMBERSHIP, DROP_MEMBERSHIP: the interface
    std::string Outgoing_If{};       // MULTICAST_IF

    bool operator==(const SocketOption&) const = default;
};

enum class SocketLevel : std::uint8_t {
    SOCKET_LEVEL,
    IP_PROTOCOL_FOR_IP_LEVEL,
    IP_PROTOCOL_FOR_UDP_LEVEL,
    IP_PROTOCOL_FOR_TCP_LEVEL,
};

ENUMERATION(SocketRequestName, std::uint8_t, NON_BLOCKING_IO, N_BYTES_TO_READ)

struct SocketRequest {
    SocketRequestName Name;
    bool Enabled = false;  // NON_BLOCKING_IO
    std::int32_t Size = 0; // N_BYTES_TO_READ: the result
};

// These functions return 0 or an error code of `socket_error.h`. Linux does not have the option KEEP_INIT, so it always fails.
int set_option(const Socket& socket, SocketLevel level, const SocketOption& option);
// `option.Name` selects the option. The function fills the fields that belong to it.
int get_option(const Socket& socket, SocketLevel level, SocketOption& option);
int control(const Socket& socket, SocketRequest& request);
// Limits the number of bytes that a stream socket takes over before it can send them.
int limit_unsent(const Socket& socket, int bytes);

} // namespace platform
