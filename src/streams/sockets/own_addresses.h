// The addresses by which the other processes of the system reach this computer.
//
// An installation with two networks sets them in `IPAddr1` and `IPAddr2`. If neither is set at the first call, the addresses of
// the network interfaces are used from then on.
#pragma once

#include <cstddef>
#include <string>

namespace commsockinfo {

void Read_Addresses();
std::size_t Address_Count();
// `index` starts at 1. Returns an empty text when there is no such address. If only `IPAddr2` is set, it is both the first and
// the second address.
std::string Address_Image(std::size_t index);

} // namespace commsockinfo
