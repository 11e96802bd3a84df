// Scrambles and descrambles the bytes of a connection. The scrambled stream has the same length as the plain one.
//
//     scrambled byte := plain byte XOR key
//     next key       := s * (s + 1) mod 256, s being the scrambled byte
//
// The key changes with each byte of the connection and does not depend on how the bytes are divided into writes. All processes
// of a system start with the same key. Scrambling is not encryption: anybody can read such a stream.
#pragma once

#include <cstdint>
#include <span>

#include "foundation/streams/output_stream.h"

namespace krvcr {

// The first key of every connection. It is 0x5A unless a setting replaces it. It must be set before the first connection.
std::uint8_t starting_key();
void set_starting_key(std::uint8_t key);

// Both functions change the bytes in place and return the key for the next byte.
std::uint8_t Scramble(std::uint8_t key, std::span<std::uint8_t> bytes);
std::uint8_t Descramble(std::uint8_t key, std::span<std::uint8_t> bytes);

} // namespace krvcr

namespace t3outputstream_krvcr {

// The scrambling filter. If the next stream throws, the connection can no longer be used, because the key has already changed.
class CT3OUTPUTSTREAM_KRVCR : public t3outputstream::BufferedFilter {
public:
    explicit CT3OUTPUTSTREAM_KRVCR(CT3OUTPUTSTREAM& next) : BufferedFilter(next, 8192) {}

private:
    void send(std::span<std::uint8_t> bytes) override;

    std::uint8_t key_ = krvcr::starting_key();
};

} // namespace t3outputstream_krvcr
