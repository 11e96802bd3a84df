// Where the hot kernel of the redundancy group is, and by which of its two networks it is to be reached.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "client/redundancy/redundancy.h"

namespace client {

// Looks for a hot kernel that is ready, so many times, and asks the group a second before each further look.
std::optional<ServerAddresses> FindHS(std::int32_t tries);

// What decides about a kernel's addresses.
struct LocalNetwork {
    std::string address1;
    std::string address2;
    std::string mask; // empty or no address: nothing is decided
};
// Of this computer, read at the first call.
const LocalNetwork& Local_Network_Data();

// When this computer has one address, on the network of one of the kernel's two, that one alone is left.
ServerAddresses Choose_Server_Addresses(const ServerAddresses& kernel, const LocalNetwork& local = Local_Network_Data());

} // namespace client
