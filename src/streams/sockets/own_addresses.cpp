#include "streams/sockets/own_addresses.h"

#include <array>

#include "foundation/text/letters/utf8_search.h"
#include "process/settings/settings.h"
#include "streams/sockets/socket.h"

namespace commsockinfo {

namespace {

std::array<std::string, 2> configured() {
    const auto read = [](const char* name) {
        return krvu::sfutf8::Trim(registrykey::Read_String(registrykey::Base_Key() + name, ""));
    };
    return {read("IPAddr1"), read("IPAddr2")};
}

bool are_configured() {
    static const bool decided = configured() != std::array<std::string, 2>{};
    return decided;
}

} // namespace

void Read_Addresses() { are_configured(); }

std::size_t Address_Count() {
    if (!are_configured()) return commsocket::Local_Address_Count();
    const auto addresses = configured();
    return std::size_t{!addresses[0].empty()} + std::size_t{!addresses[1].empty()};
}

std::string Address_Image(std::size_t index) {
    if (!are_configured()) return commsocket::Local_Address_Image(index);
    const auto addresses = configured();
    if (index == 1) return addresses[0].empty() ? addresses[1] : addresses[0];
    return index == 2 ? addresses[1] : "";
}

} // namespace commsockinfo
