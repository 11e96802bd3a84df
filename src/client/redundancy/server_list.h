// The kernels of the process's redundancy group as the settings list them, below the key of the installation:
//
//     Redundancy\<group>\Kernel_<1 to 10>     Name, IPAddr1, IPAddr2
//
// The settings are read at each call. The list ends before the first entry without the value that the call searches for. A
// value that is too long is ignored, with an error line.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "client/redundancy/redundancy.h"

namespace rd::client {

// Returns the key of this kernel, with "\" at the end.
std::string Kernel_Key(std::int32_t number);

std::optional<::client::Redundancy::Member> Get_Server(std::int32_t number);

// Returns the addresses of the first kernel whose name in upper case is `name`.
std::optional<::client::ServerAddresses> Find_Server(std::string_view name);

// These functions find the first kernel whose first address is `address`, in network byte order. They return its number, or 0
// if there is none, and its name in upper case, or an empty text. The address 0 is never found.
std::int32_t Find_Index_By_Address(std::uint32_t address);
std::string Find_Name_By_Address(std::uint32_t address);

// Whether the settings contain anything for this group.
bool Group_Key_Exists(std::string_view group);

} // namespace rd::client
