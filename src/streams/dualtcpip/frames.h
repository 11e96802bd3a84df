// The frames that a channel of the dual stream transfers after its handshake. Numbers are little-endian.
//
//     frame           := serviceData:u16 [acknowledgement] [payload]    bit 0: has an acknowledgement; bit 1: has a payload
//     acknowledgement := sequence:u32                                   of the last payload that has arrived in order
//     payload         := length:u32 sequence:u32 bytes                  1 to 32,768 bytes
//
// Each side numbers its payloads and chooses the first number. The numbers wrap around. Other bits of `serviceData` are
// ignored.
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
    Frame frame{};        // its payload is a view of the given bytes
    std::size_t size = 0; // on the wire
};
// If the length is out of bounds, the frame is `bad` as soon as the length has arrived.
FirstFrame first_frame(std::span<const std::uint8_t> bytes);

// Returns how many of the `waiting` payloads, which are numbered from `oldest` on, an acknowledgement confirms. Returns 0 when
// the acknowledgement has another number.
constexpr std::size_t acknowledged_count(std::uint32_t acknowledgement, std::uint32_t oldest, std::size_t waiting) {
    const std::size_t distance = static_cast<std::uint32_t>(acknowledgement - oldest);
    return distance < waiting ? distance + 1 : 0;
}

// The first payload may have any number. After that, only the next number is accepted: any other payload has been received
// before.
constexpr bool is_next(std::uint32_t sequence, std::optional<std::uint32_t> last_delivered) {
    return !last_delivered || sequence == static_cast<std::uint32_t>(*last_delivered + 1);
}

// For the numbers in frames and handshakes.
void append_number(Bytes& buffer, std::uint32_t number, std::size_t width = 4);
std::uint32_t number_at(std::span<const std::uint8_t> bytes, std::size_t offset, std::size_t width = 4);

} // namespace t3iostream_dualtcpip
