// Network interfaces by the numbers that the operating system gives them. One that is made anew gets a new number, also when it
// has the same name and address.
#pragma once

#include <cstdint>
#include <string>

#include "platform/network/socket.h"

namespace platform {

// Of the interface that has this dotted address; 0 when none is found.
std::uint32_t interface_number(const std::string& address);

// Ends a membership in a multicast group, also on an interface that is gone. 0 or a number of `socket_error.h`.
int drop_membership(const Socket& socket, const std::string& group, std::uint32_t interface);

} // namespace platform
