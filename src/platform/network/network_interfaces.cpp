#include "platform/network/network_interfaces.h"

#include <memory>
#include <span>

#include <ifaddrs.h>
#include <net/if.h>
#include <netinet/in.h>

namespace platform {

std::uint32_t interface_number(const std::string& address) {
    const auto wanted = dotted_address(address);
    ifaddrs* first = nullptr;
    if (!wanted || ::getifaddrs(&first) != 0) return 0;
    const std::unique_ptr<ifaddrs, decltype(&::freeifaddrs)> owner(first, ::freeifaddrs);
    for (const ifaddrs* entry = first; entry; entry = entry->ifa_next) {
        if (!entry->ifa_addr || entry->ifa_addr->sa_family != AF_INET) continue;
        if (reinterpret_cast<const sockaddr_in*>(entry->ifa_addr)->sin_addr.s_addr == *wanted) {
            return ::if_nametoindex(entry->ifa_name);
        }
    }
    return 0;
}

int drop_membership(const Socket& socket, const std::string& group, std::uint32_t interface) {
    ip_mreqn membership{};
    membership.imr_multiaddr.s_addr = dotted_address(group).value_or(0);
    membership.imr_ifindex = static_cast<int>(interface);
    return socket.set_option(IPPROTO_IP, IP_DROP_MEMBERSHIP, std::as_bytes(std::span(&membership, 1)));
}

} // namespace platform
