// How a new TCP connection becomes a channel of a dual stream. Numbers are little-endian.
//
//     connecting side   service:16 bytes channel:u8 preference:u8      the socket dispatcher reads the service
//                       psRegister:u8           a new stream
//     accepting side        key                 0 in its low word: the stream could not be started
//     connecting side   psAttach:u8 key         every later connection of either channel
//     accepting side        attached:u8         0: there is no such stream any more
//
//     key := low:u32 high:u32
#pragma once

#include <chrono>
#include <cstdint>
#include <optional>
#include <span>

#include "base/enumeration.h"
#include "streams/dualtcpip/frames.h"
#include "streams/sockets/socket.h"

namespace t3iostream_dualtcpip {

ENUMERATION(TPREFERENCE, std::uint8_t, ISPREF, ISNOTPREF)
enum class TSTAGE : std::uint8_t { psRegister, psAttach };

struct AttachKey {
    std::uint32_t low = 0;  // the stream's index in the acceptor's table, from 1
    std::uint32_t high = 0; // distinguishes the stream from earlier ones with this index
};

// One side of a handshake. It must receive everything within the time limit, which begins with the construction of this object.
class Handshake {
public:
    Handshake(const commsocket::TSOCKET& socket, std::chrono::milliseconds limit)
        : socket_(socket), end_(std::chrono::steady_clock::now() + limit) {}

    bool send_byte(std::uint8_t byte) const;
    bool send_key(AttachKey key) const;
    std::optional<std::uint8_t> receive_byte() const;
    std::optional<AttachKey> receive_key() const;

private:
    bool receive(std::span<std::uint8_t> buffer) const;

    const commsocket::TSOCKET& socket_;
    const std::chrono::steady_clock::time_point end_;
};

} // namespace t3iostream_dualtcpip
