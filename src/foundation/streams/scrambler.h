// The scrambled stream: byte for byte as long as the plain one, without any framing.
//
//     scrambled byte := plain byte XOR key
//     next key       := s * (s + 1) mod 256, s being the scrambled byte
//
// The key runs over the whole connection, however the bytes were cut into writes. All processes of a system start with the same
// one. Anybody can read such a stream: scrambling protects nothing.
#pragma once

#include <cstdint>
#include <span>

#include "foundation/streams/output_stream.h"

namespace krvcr {

// The key that every filter begins with: 0x5A until a setting replaces it, before the first connection.
std::uint8_t starting_key();
void set_starting_key(std::uint8_t key);

// Transform the bytes in place and return the key for the byte that follows them.
std::uint8_t Scramble(std::uint8_t key, std::span<std::uint8_t> bytes);
std::uint8_t Descramble(std::uint8_t key, std::span<std::uint8_t> bytes);

} // namespace krvcr

namespace t3outputstream_krvcr {

// The scrambling filter. After a failure of the next stream the connection is lost: the key has run on.
class CT3OUTPUTSTREAM_KRVCR : public t3outputstream::BufferedFilter {
public:
    explicit CT3OUTPUTSTREAM_KRVCR(CT3OUTPUTSTREAM& next) : BufferedFilter(next, 8192) {}

private:
    void send(std::span<std::uint8_t> bytes) override;

    std::uint8_t key_ = krvcr::starting_key();
};

} // namespace t3outputstream_krvcr
