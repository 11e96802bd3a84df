// Compresses and decompresses blocks of bytes. Peers use the same format, so it must not change:
//
//     packed  := first byte of the block, item*
//     item    := 0, data byte                                        a literal
//              | 1, gamma(L - 2), gamma(o / 256 + 2), o % 256        a copy of L bytes that begin o + 1 bytes back
//     gamma(v):  the bits of v below its highest one, from the highest down, each followed by 1, the last by 0   (v >= 2)
//
// The bits are stored in tag words, everything else in bytes. A tag word has 16 bits, is little-endian, and is used from its
// highest bit down. It is stored at the place where its first bit is needed, before the bytes of the items whose bits it
// contains. A copy may overlap its own result: with o = 0, it repeats the last byte.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>

namespace blz {

// The maximum size of the result of `Pack` for a block of n bytes.
constexpr std::size_t Max_Packed_Size(std::size_t n) { return n + n / 8 + 64; }

// The working memory of `Pack`. It stores where each byte sequence last occurred in the block. It is large, so callers should
// use the same object for all their blocks.
class WorkMemory {
public:
    static constexpr std::uint32_t slot_count = 1U << 18;

    // Starts a new block and forgets the previous one. All positions in the new block are less than `size`.
    void begin_block(std::uint32_t size);

    void note(std::uint32_t slot, std::uint32_t position) { slots_[slot] = first_ + position; }

    // Returns the last position that was noted for this slot in the current block.
    std::optional<std::uint32_t> find(std::uint32_t slot) const {
        if (slots_[slot] < first_) return std::nullopt;
        return slots_[slot] - first_;
    }

private:
    // The stored numbers continue from block to block. Thus, every number below `first_` belongs to an earlier block and is
    // ignored. Clearing the table instead would take much longer than packing a short block.
    std::array<std::uint32_t, slot_count> slots_{};
    std::uint32_t first_ = 1;
    std::uint64_t end_ = 1; // the first number of the next block
};

// Packs a block. Returns the number of bytes written, or 0 for an empty block. Throws a range error if `packed` has less room
// than Max_Packed_Size(source.size()) bytes.
std::size_t Pack(std::span<const std::uint8_t> source, std::span<std::uint8_t> packed, WorkMemory& memory);

// Unpacks exactly `block.size()` bytes. The packed bytes may be invalid or come from an untrusted peer. Returns False if they
// do not result in exactly this number of bytes; the content of `block` is then undefined.
[[nodiscard]] bool Depack(std::span<const std::uint8_t> packed, std::span<std::uint8_t> block);

} // namespace blz
