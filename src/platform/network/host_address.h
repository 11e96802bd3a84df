// IPv4 addresses, and the search for the addresses and names of hosts.
//
// An address is a number in network byte order: its first byte has the lowest address in memory. 0 means "no address". Error
// codes are those of `socket_error.h`.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace platform {

using HostAddress = std::uint32_t;
inline constexpr HostAddress broadcast_address = 0xFFFFFFFF;

// An address and a port, in the operating system's format (`sockaddr_in`).
class EndPoint {
public:
    using Bytes = std::array<std::uint8_t, 16>;

    EndPoint() = default; // no address and no port
    EndPoint(HostAddress address, std::uint16_t port);
    explicit EndPoint(const Bytes& bytes) : bytes_(bytes) {}

    bool is_known() const { return bytes_ != Bytes{}; }
    HostAddress address() const;
    std::uint16_t port() const;
    const Bytes& bytes() const { return bytes_; }
    Bytes& bytes() { return bytes_; }

private:
    Bytes bytes_{};
};

// "192.0.2.7"
std::string dotted_image(HostAddress address);
// Returns nothing when the text is not an address in this form, and for the broadcast address.
std::optional<HostAddress> dotted_address(const std::string& text);

template <class Value>
struct Found {
    Value value{};
    int error = 0; // when it is not 0, `value` has no meaning
};

// Finds the first address of a host. `host` may also be a dotted address.
Found<HostAddress> find_address(const std::string& host);
Found<std::string> find_name(HostAddress address);

// Finds the addresses at which other computers can reach this one. The result has the loopback address only if there is no
// other address.
Found<std::vector<HostAddress>> own_addresses();

} // namespace platform
