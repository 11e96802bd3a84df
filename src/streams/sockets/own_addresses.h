// By which addresses the other processes of the system reach this computer.
//
// An installation with two networks names them in its settings `IPAddr1` and `IPAddr2`. When neither is set at the first
// question, the addresses of the network interfaces count from then on.
#pragma once

#include <cstddef>
#include <string>

namespace commsockinfo {

void Read_Addresses();
std::size_t Address_Count();
// From 1; empty when there is none. With `IPAddr2` alone it is the first address and the second.
std::string Address_Image(std::size_t index);

} // namespace commsockinfo
