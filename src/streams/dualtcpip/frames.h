// What travels on a channel of the dual stream after its handshake. Numbers are little-endian.
//
//     frame           := serviceData:u16 [acknowledgement] [payload]    bit 0 announces the first, bit 1 the second
//     acknowledgement := sequence:u32                                   of the last payload that has arrived in order
//     payload         := length:u32 sequence:u32 bytes                  1 to 32,768 of them
//
// Each side numbers its payloads from a start of its own, and the numbers wrap. Other bits of `serviceData` mean nothing.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace t3iostream_dualtcpip {

using Bytes = std::vector<std::uint8_t>;

inline constexpr std::size_t largest_payload = 32'768;
inline constexpr std::size_t largest_frame = 14 + largest_payload;

struct Frame {
    std::optional<std::uint32_t> acknowledgement{};
    std::uint32_t sequence = 0;
    std::span<const std::uint8_t> payload{}; // empty: none
};

void append_frame(Bytes& buffer, const Frame& frame);

struct FirstFrame {
    enum class Kind : std::uint8_t { whole, incomplete, bad };
    Kind kind = Kind::incomplete;
    Frame frame{};        // its payload lies in the bytes that were given
    std::size_t size = 0; // on the wire
};
// A length outside the bounds is bad as soon as it is there.
FirstFrame first_frame(std::span<const std::uint8_t> bytes);

// How many of the `waiting` payloads, numbered from `oldest` on, an acknowledgement settles: none when it names another one.
constexpr std::size_t acknowledged_count(std::uint32_t acknowledgement, std::uint32_t oldest, std::size_t waiting) {
    const std::size_t distance = static_cast<std::uint32_t>(acknowledgement - oldest);
    return distance < waiting ? distance + 1 : 0;
}

// The first payload may have any number. After it only the next one counts: others have come over both channels.
constexpr bool is_next(std::uint32_t sequence, std::optional<std::uint32_t> last_delivered) {
    return !last_delivered || sequence == static_cast<std::uint32_t>(*last_delivered + 1);
}

// The numbers of frames and handshakes.
void append_number(Bytes& buffer, std::uint32_t number, std::size_t width = 4);
std::uint32_t number_at(std::span<const std::uint8_t> bytes, std::size_t offset, std::size_t width = 4);

} // namespace t3iostream_dualtcpip
