#include "platform/network/socket_options.h"

#include <array>
#include <cerrno>
#include <variant>

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <sys/time.h>

#include "base/checked.h"
#include "platform/network/socket_error.h"

namespace platform {

namespace {

using enum SocketOptionName;

constexpr int unknown = -1;
constexpr std::array system_options{SO_KEEPALIVE,    SO_REUSEADDR,     SO_BROADCAST,      SO_SNDBUF,         SO_RCVBUF,
                                    SO_LINGER,       unknown,          TCP_NODELAY,       IP_ADD_MEMBERSHIP, IP_DROP_MEMBERSHIP,
                                    IP_MULTICAST_IF, IP_MULTICAST_TTL, IP_MULTICAST_LOOP, SO_RCVTIMEO,       SO_SNDTIMEO};
constexpr std::array system_levels{SOL_SOCKET, int{IPPROTO_IP}, int{IPPROTO_UDP}, int{IPPROTO_TCP}};

int system_option(SocketOptionName name) { return system_options.at(enumeration::code(name)); }
int system_level(SocketLevel level) { return system_levels.at(enumeration::code(level)); }

// A text that is not an address becomes the broadcast address, which the operating system refuses with an error.
in_addr address_of(const std::string& text) { return {dotted_address(text).value_or(broadcast_address)}; }
std::string image_of(in_addr address) { return dotted_image(address.s_addr); }

// The types that the operating system uses for the values of options.
using Value = std::variant<int, std::uint8_t, linger, timeval, in_addr, ip_mreq>;

Value value_of(const SocketOption& option) {
    switch (option.Name) {
    case SEND_BUFFER:
    case RECEIVE_BUFFER: return option.Size;
    case LINGER: return linger{option.Enabled, option.Seconds};
    case RECEIVTIMEOUT:
    case SENDTIMEOUT: return timeval{option.Timeout / 1000, option.Timeout % 1000 * 1000};
    case MULTICAST_TTL: return checked::to<std::uint8_t>(option.Time_To_Live);
    case MULTICAST_LOOP: return std::uint8_t{option.Enabled};
    case MULTICAST_IF: return address_of(option.Outgoing_If);
    case ADD_MEMBERSHIP:
    case DROP_MEMBERSHIP: {
        const in_addr group = option.Multicast_Address.empty() ? in_addr{0} : address_of(option.Multicast_Address);
        return ip_mreq{group, address_of(option.Local_Interface)};
    }
    default: return int{option.Enabled};
    }
}

void take(SocketOption& option, int value) {
    const bool is_size = option.Name == SEND_BUFFER || option.Name == RECEIVE_BUFFER;
    if (!is_size) option.Enabled = value != 0;
    if (is_size) option.Size = value / 2; // Linux reserves and reports twice the requested size
}
void take(SocketOption& option, std::uint8_t value) {
    if (option.Name == MULTICAST_LOOP) option.Enabled = value != 0;
    if (option.Name == MULTICAST_TTL) option.Time_To_Live = value;
}
void take(SocketOption& option, const linger& value) {
    option.Enabled = value.l_onoff != 0;
    option.Seconds = value.l_linger;
}
void take(SocketOption& option, const timeval& value) {
    option.Timeout = checked::to<std::int32_t>(value.tv_sec * 1000 + value.tv_usec / 1000);
}
void take(SocketOption& option, in_addr value) { option.Outgoing_If = image_of(value); }
void take(SocketOption& option, const ip_mreq& value) {
    option.Multicast_Address = image_of(value.imr_multiaddr);
    option.Local_Interface = image_of(value.imr_interface);
}

} // namespace

int set_option(const Socket& socket, SocketLevel level, const SocketOption& option) {
    const auto set = [&](const auto& value) {
        return socket.set_option(system_level(level), system_option(option.Name), std::as_bytes(std::span(&value, 1)));
    };
    return std::visit(set, value_of(option));
}

int get_option(const Socket& socket, SocketLevel level, SocketOption& option) {
    Value answer = value_of({.Name = option.Name});
    const auto get = [&](auto& value) {
        const int error =
            socket.get_option(system_level(level), system_option(option.Name), std::as_writable_bytes(std::span(&value, 1)));
        if (!error) take(option, value);
        return error;
    };
    return std::visit(get, answer);
}

int control(const Socket& socket, SocketRequest& request) {
    if (request.Name == SocketRequestName::NON_BLOCKING_IO) {
        int on = request.Enabled;
        return socket.control(FIONBIO, on);
    }
    int waiting = 0;
    const int error = socket.control(FIONREAD, waiting);
    if (!error) request.Size = waiting;
    return error;
}

int limit_unsent(const Socket& socket, int bytes) {
    return socket.set_option(IPPROTO_TCP, TCP_NOTSENT_LOWAT, std::as_bytes(std::span(&bytes, 1)));
}

} // namespace platform
