// The numbers that the operating system gives to network interfaces. An interface that is removed and created again gets a new
// number, even if it has the same name and address.
#pragma once

#include <cstdint>
#include <string>

#include "platform/network/socket.h"

namespace platform {

// Returns the number of the interface with this dotted address, or 0 when there is none.
std::uint32_t interface_number(const std::string& address);

// Leaves a multicast group, even if the interface no longer exists. Returns 0 or an error code of `socket_error.h`.
int drop_membership(const Socket& socket, const std::string& group, std::uint32_t interface);

} // namespace platform
