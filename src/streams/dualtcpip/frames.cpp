#include "streams/dualtcpip/frames.h"

namespace t3iostream_dualtcpip {

namespace {

constexpr std::uint32_t has_acknowledgement = 1;
constexpr std::uint32_t has_payload = 2;

} // namespace

void append_number(Bytes& buffer, std::uint32_t number, std::size_t width) {
    for (std::size_t i = 0; i < width; ++i) buffer.push_back(static_cast<std::uint8_t>(number >> (8 * i)));
}

std::uint32_t number_at(std::span<const std::uint8_t> bytes, std::size_t offset, std::size_t width) {
    std::uint32_t number = 0;
    for (std::size_t i = 0; i < width; ++i) number |= std::uint32_t{bytes[offset + i]} << (8 * i);
    return number;
}

void append_frame(Bytes& buffer, const Frame& frame) {
    append_number(buffer, (frame.acknowledgement ? has_acknowledgement : 0) | (frame.payload.empty() ? 0 : has_payload), 2);
    if (frame.acknowledgement) append_number(buffer, *frame.acknowledgement);
    if (frame.payload.empty()) return;
    append_number(buffer, static_cast<std::uint32_t>(frame.payload.size()));
    append_number(buffer, frame.sequence);
    buffer.insert(buffer.end(), frame.payload.begin(), frame.payload.end());
}

FirstFrame first_frame(std::span<const std::uint8_t> bytes) {
    Frame frame;
    std::size_t size = 2;
    if (bytes.size() < size) return {};
    const std::uint32_t serviceData = number_at(bytes, 0, 2);

    if (serviceData & has_acknowledgement) {
        if (bytes.size() < size + 4) return {};
        frame.acknowledgement = number_at(bytes, size);
        size += 4;
    }
    if (serviceData & has_payload) {
        if (bytes.size() < size + 4) return {};
        const std::size_t length = number_at(bytes, size);
        if (length < 1 || length > largest_payload) return {FirstFrame::Kind::bad};
        if (bytes.size() < size + 8 + length) return {};
        frame.sequence = number_at(bytes, size + 4);
        frame.payload = bytes.subspan(size + 8, length);
        size += 8 + length;
    }
    return {FirstFrame::Kind::whole, frame, size};
}

} // namespace t3iostream_dualtcpip
