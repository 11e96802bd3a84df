// The codec of compressed blocks. Peers read and write them, too, so the form is fixed:
//
//     packed  := first byte of the block, item*
//     item    := 0, data byte                                        a literal
//              | 1, gamma(L - 2), gamma(o / 256 + 2), o % 256        a copy of L bytes that begin o + 1 bytes back
//     gamma(v):  the bits of v below its highest one, from the highest down, each followed by 1, the last by 0   (v >= 2)
//
// The bits stand in tag words, the rest are bytes. A tag word has 16 bits, is little-endian and used from its highest bit down.
// It stands where the first of its bits is needed, before the bytes of the items whose bits it holds. A copy may overlap what
// it produces: with o = 0 it repeats the last byte.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>

namespace blz {

// The most bytes that `Pack` gives for a block of n bytes.
constexpr std::size_t Max_Packed_Size(std::size_t n) { return n + n / 8 + 64; }

// What `Pack` remembers of a block: where its byte sequences were seen last. It is large, so callers keep it from block to
// block.
class WorkMemory {
public:
    static constexpr std::uint32_t slot_count = 1U << 18;

    // Forgets the last block; the positions of the new one are below `size`.
    void begin_block(std::uint32_t size);

    void note(std::uint32_t slot, std::uint32_t position) { slots_[slot] = first_ + position; }

    // The position noted last.
    std::optional<std::uint32_t> find(std::uint32_t slot) const {
        if (slots_[slot] < first_) return std::nullopt;
        return slots_[slot] - first_;
    }

private:
    // Positions count on from block to block, so what earlier blocks have left lies below `first_` and counts as nothing:
    // clearing the table costs many times the packing of a short block.
    std::array<std::uint32_t, slot_count> slots_{};
    std::uint32_t first_ = 1;
    std::uint64_t end_ = 1; // where the next block's positions begin
};

// Packs a block and returns the number of bytes written, 0 for an empty block. `packed` must have room for
// Max_Packed_Size(source.size()) bytes (a range error otherwise).
std::size_t Pack(std::span<const std::uint8_t> source, std::span<std::uint8_t> packed, WorkMemory& memory);

// Unpacks exactly `block.size()` bytes. The packed bytes may come from anywhere: when they give less or more than the block,
// the result is False and the content of `block` undefined.
[[nodiscard]] bool Depack(std::span<const std::uint8_t> packed, std::span<std::uint8_t> block);

} // namespace blz
