#include "platform/network/host_address.h"

#include <bit>
#include <cerrno>
#include <memory>

#include <arpa/inet.h>
#include <ifaddrs.h>
#include <net/if.h>
#include <netdb.h>
#include <netinet/in.h>

#include "platform/network/socket_error.h"

namespace platform {

static_assert(sizeof(sockaddr_in) == sizeof(EndPoint::Bytes));

EndPoint::EndPoint(HostAddress address, std::uint16_t port) {
    sockaddr_in system{};
    system.sin_family = AF_INET;
    system.sin_addr.s_addr = address;
    system.sin_port = htons(port);
    bytes_ = std::bit_cast<Bytes>(system);
}

HostAddress EndPoint::address() const { return std::bit_cast<sockaddr_in>(bytes_).sin_addr.s_addr; }

std::uint16_t EndPoint::port() const { return ntohs(std::bit_cast<sockaddr_in>(bytes_).sin_port); }

std::string dotted_image(HostAddress address) {
    char text[INET_ADDRSTRLEN] = {};
    const in_addr system{address};
    inet_ntop(AF_INET, &system, text, sizeof text);
    return text;
}

std::optional<HostAddress> dotted_address(const std::string& text) {
    const HostAddress address = inet_addr(text.c_str());
    if (address == broadcast_address) return std::nullopt;
    return address;
}

Found<HostAddress> find_address(const std::string& host) {
    if (const auto address = dotted_address(host)) return {*address};
    addrinfo wanted{};
    wanted.ai_family = AF_INET;
    wanted.ai_socktype = SOCK_STREAM;
    addrinfo* found = nullptr;
    if (const int error = getaddrinfo(host.c_str(), nullptr, &wanted, &found)) return {0, socket_error::of_lookup(error)};
    const std::unique_ptr<addrinfo, decltype(&freeaddrinfo)> owner(found, freeaddrinfo);
    return {reinterpret_cast<const sockaddr_in*>(found->ai_addr)->sin_addr.s_addr};
}

Found<std::string> find_name(HostAddress address) {
    const EndPoint host(address, 0);
    char name[NI_MAXHOST] = {};
    const int error = getnameinfo(reinterpret_cast<const sockaddr*>(host.bytes().data()), sizeof(sockaddr_in), name,
                                  sizeof name, nullptr, 0, NI_NAMEREQD);
    return {name, error ? socket_error::of_lookup(error) : 0};
}

Found<std::vector<HostAddress>> own_addresses() {
    ifaddrs* first = nullptr;
    if (getifaddrs(&first) != 0) return {{}, socket_error::of_system(errno)};
    const std::unique_ptr<ifaddrs, decltype(&freeifaddrs)> owner(first, freeifaddrs);
    std::vector<HostAddress> outside;
    std::vector<HostAddress> loopback;
    for (const ifaddrs* entry = first; entry; entry = entry->ifa_next) {
        if (!entry->ifa_addr || entry->ifa_addr->sa_family != AF_INET || !(entry->ifa_flags & IFF_UP)) continue;
        auto& addresses = entry->ifa_flags & IFF_LOOPBACK ? loopback : outside;
        addresses.push_back(reinterpret_cast<const sockaddr_in*>(entry->ifa_addr)->sin_addr.s_addr);
    }
    return {outside.empty() ? loopback : outside};
}

} // namespace platform
