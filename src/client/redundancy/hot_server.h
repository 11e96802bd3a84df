// Finds the hot kernel of the redundancy group, and chooses the network by which to connect to it.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "client/redundancy/redundancy.h"

namespace client {

// Returns the addresses of the hot kernel when it is ready. Checks this up to `tries` times. Between two checks, asks the
// kernels of the group and waits a second.
std::optional<ServerAddresses> FindHS(std::int32_t tries);

// The network data by which a kernel's address is chosen.
struct LocalNetwork {
    std::string address1;
    std::string address2;
    std::string mask; // if it is empty or invalid, no address is preferred
};
// Returns the data of this computer. They are read at the first call.
const LocalNetwork& Local_Network_Data();

// If this computer has only one address, and one of the kernel's two addresses is on the same network, returns only that
// address. Otherwise, returns all addresses of the kernel.
ServerAddresses Choose_Server_Addresses(const ServerAddresses& kernel, const LocalNetwork& local = Local_Network_Data());

} // namespace client
