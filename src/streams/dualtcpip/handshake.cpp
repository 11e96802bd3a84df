#include "streams/dualtcpip/handshake.h"

#include <array>

#include "streams/sockets/tcp_sockets.h"

namespace t3iostream_dualtcpip {

bool Handshake::send_byte(std::uint8_t byte) const { return dico_commsock::Send_All(socket_, {&byte, 1}); }

bool Handshake::send_key(AttachKey key) const {
    Bytes bytes;
    append_number(bytes, key.low);
    append_number(bytes, key.high);
    return dico_commsock::Send_All(socket_, bytes);
}

std::optional<std::uint8_t> Handshake::receive_byte() const {
    std::uint8_t byte = 0;
    if (!receive({&byte, 1})) return std::nullopt;
    return byte;
}

std::optional<AttachKey> Handshake::receive_key() const {
    std::array<std::uint8_t, 8> bytes{};
    if (!receive(bytes)) return std::nullopt;
    return AttachKey{number_at(bytes, 0), number_at(bytes, 4)};
}

bool Handshake::receive(std::span<std::uint8_t> buffer) const {
    while (!buffer.empty()) {
        const auto left = std::chrono::ceil<std::chrono::milliseconds>(end_ - std::chrono::steady_clock::now());
        if (!commsocket::Select_Socket(socket_, commsocket::TSELECTMODE::CHECKREAD, left).Ready) return false;
        const commsocket::TTRANSFER received = commsocket::Receive(socket_, buffer);
        if (!received.Success || received.Disconnected) return false;
        buffer = buffer.subspan(received.Count);
    }
    return true;
}

} // namespace t3iostream_dualtcpip
