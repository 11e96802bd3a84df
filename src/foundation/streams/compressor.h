// The compressing filter. The bytes of each full or flushed buffer leave as one block; lengths are signed 32-bit,
// little-endian:
//
//     stored block := n, n bytes          1 <= n <= 64,000
//     packed block := -c, n, c bytes      1 <= c < n; the bytes unpack to n bytes (block_codec.h)
//
// Where blocks begin and end means nothing for the data. Over a scrambling filter the blocks are scrambled, never the other way
// round.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

#include "foundation/streams/block_codec.h"
#include "foundation/streams/output_stream.h"

namespace t3outputstream_blzpack {

inline constexpr std::size_t Max_Block_Size = 64'000;

// Holds more than 1 MiB, so that no block allocates anything: never on a stack.
class CT3OUTPUTSTREAM_BLZPACK : public t3outputstream::BufferedFilter {
public:
    explicit CT3OUTPUTSTREAM_BLZPACK(CT3OUTPUTSTREAM& next) : BufferedFilter(next, Max_Block_Size) {}

private:
    void send(std::span<std::uint8_t> block) override;

    std::array<std::uint8_t, blz::Max_Packed_Size(Max_Block_Size)> packed_;
    blz::WorkMemory work_memory_;
};

} // namespace t3outputstream_blzpack
