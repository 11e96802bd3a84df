// The kernels of the process's redundancy group as the settings list them, below the key of the installation:
//
//     Redundancy\<group>\Kernel_<1 to 10>     Name, IPAddr1, IPAddr2
//
// The list is read at each use, and ends before the first entry that lacks what is looked for. A value that is too long gets an
// error line and counts as empty.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "client/redundancy/redundancy.h"

namespace rd::client {

// With "\" at the end.
std::string Kernel_Key(std::int32_t number);

std::optional<::client::Redundancy::Member> Get_Server(std::int32_t number);

// The first one whose name, in upper case, is this one.
std::optional<::client::ServerAddresses> Find_Server(std::string_view name);

// The first one whose first address this is, in network byte order: its number or 0, its name in upper case or an empty one.
// The address 0 is nobody's.
std::int32_t Find_Index_By_Address(std::uint32_t address);
std::string Find_Name_By_Address(std::uint32_t address);

// Whether the settings say anything about a group.
bool Group_Key_Exists(std::string_view group);

} // namespace rd::client
