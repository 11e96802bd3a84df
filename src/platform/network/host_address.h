// IPv4 addresses, and the names that hosts have for people.
//
// An address is a number in network byte order, its first byte the lowest in memory; 0 is no address. What fails gives a number
// of `socket_error.h`.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace platform {

using HostAddress = std::uint32_t;
inline constexpr HostAddress broadcast_address = 0xFFFFFFFF;

// Where a socket is: an address and a port, in the operating system's own form.
class EndPoint {
public:
    using Bytes = std::array<std::uint8_t, 16>;

    EndPoint() = default; // none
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
// Nothing for another text, and for the broadcast address.
std::optional<HostAddress> dotted_address(const std::string& text);

template <class Value>
struct Found {
    Value value{};
    int error = 0; // the value then means nothing
};

// The first address of a host; a text that is an address is its own.
Found<HostAddress> find_address(const std::string& host);
Found<std::string> find_name(HostAddress address);

// By which other computers reach this one. The loopback address counts only where there is no other.
Found<std::vector<HostAddress>> own_addresses();

} // namespace platform
