// A stream that compresses its data. Each time its buffer is full or flushed, the bytes are written as one block. Lengths are
// signed 32-bit numbers, little-endian:
//
//     stored block := n, n bytes          1 <= n <= 64,000
//     packed block := -c, n, c bytes      1 <= c < n; the bytes unpack to n bytes (block_codec.h)
//
// The boundaries between blocks have no meaning for the data. If a connection uses both filters, this one comes first: the
// blocks are compressed and then scrambled.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

#include "foundation/streams/block_codec.h"
#include "foundation/streams/output_stream.h"

namespace t3outputstream_blzpack {

inline constexpr std::size_t Max_Block_Size = 64'000;

// An object has more than 1 MiB, so that sending a block needs no allocation. Never create one on the stack.
class CT3OUTPUTSTREAM_BLZPACK : public t3outputstream::BufferedFilter {
public:
    explicit CT3OUTPUTSTREAM_BLZPACK(CT3OUTPUTSTREAM& next) : BufferedFilter(next, Max_Block_Size) {}

private:
    void send(std::span<std::uint8_t> block) override;

    std::array<std::uint8_t, blz::Max_Packed_Size(Max_Block_Size)> packed_;
    blz::WorkMemory work_memory_;
};

} // namespace t3outputstream_blzpack
