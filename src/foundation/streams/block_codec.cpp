#include "foundation/streams/block_codec.h"

#include <algorithm>
#include <bit>

#include "base/checked.h"
#include "base/errors.h"

namespace blz {

namespace {

constexpr std::size_t shortest_copy = 4;

// Copies from further back are not used. A short copy from there could need more room than the same bytes as literals, and the
// result could become larger than Max_Packed_Size.
constexpr std::size_t longest_distance = 1U << 20;

constexpr int tag_bits = 16;

// Returns the slot for the four bytes that begin at `position`.
std::uint32_t slot_of(std::span<const std::uint8_t> source, std::size_t position) {
    const std::uint8_t* const s = source.data() + position;
    return (((s[0] * 317U + s[1]) * 317U + s[2]) * 317U + s[3]) % WorkMemory::slot_count;
}

// Returns how many bytes from `current` on are the same as those from the earlier `position` on.
std::size_t common_length(std::span<const std::uint8_t> source, std::size_t position, std::size_t current) {
    const auto rest = source.subspan(current);
    return static_cast<std::size_t>(std::ranges::mismatch(rest, source.subspan(position)).in1 - rest.begin());
}

class Encoder {
public:
    explicit Encoder(std::uint8_t* out) : begin_(out), out_(out) {}

    void put_byte(std::uint8_t byte) { *out_++ = byte; }

    void put_literal(std::uint8_t byte) {
        put_bit(0);
        put_byte(byte);
    }

    void put_copy(std::size_t length, std::size_t distance) {
        const std::size_t o = distance - 1;
        put_bit(1);
        Put_Gamma(length - 2);
        Put_Gamma(o / 256 + 2);
        put_byte(static_cast<std::uint8_t>(o % 256));
    }

    // Completes the last tag word and returns the number of bytes written.
    std::size_t finish() {
        tag_ <<= free_bits_;
        store_tag();
        return static_cast<std::size_t>(out_ - begin_);
    }

private:
    void put_bit(std::size_t bit) {
        if (free_bits_ == 0) {
            store_tag();
            tag_place_ = out_;
            out_ += 2;
            free_bits_ = tag_bits;
        }
        tag_ = tag_ * 2 + static_cast<unsigned>(bit);
        --free_bits_;
    }

    void Put_Gamma(std::size_t v) {
        for (int bit = static_cast<int>(std::bit_width(v)) - 2; bit >= 0; --bit) {
            put_bit(v >> bit & 1);
            put_bit(bit > 0);
        }
    }

    void store_tag() {
        if (!tag_place_) return;
        tag_place_[0] = static_cast<std::uint8_t>(tag_);
        tag_place_[1] = static_cast<std::uint8_t>(tag_ >> 8);
    }

    std::uint8_t* const begin_;
    std::uint8_t* out_;
    std::uint8_t* tag_place_ = nullptr; // null before the first bit
    unsigned tag_ = 0;                  // only the low 16 bits are used
    int free_bits_ = 0;
};

// Reads packed bytes, which may be invalid. After their end, it returns zeros and `failed` returns True.
class Decoder {
public:
    explicit Decoder(std::span<const std::uint8_t> packed) : packed_(packed) {}

    bool failed() const { return failed_; }
    bool at_end() const { return packed_.empty(); }

    std::uint8_t byte() {
        if (packed_.empty()) {
            failed_ = true;
            return 0;
        }
        const std::uint8_t result = packed_.front();
        packed_ = packed_.subspan(1);
        return result;
    }

    unsigned bit() {
        if (unused_bits_ == 0) {
            tag_ = byte();
            tag_ |= static_cast<unsigned>(byte()) << 8;
            unused_bits_ = tag_bits;
        }
        return tag_ >> --unused_bits_ & 1;
    }

    std::uint64_t gamma() {
        std::uint64_t v = 1;
        do {
            v = v * 2 + bit();
            if (v >> 32) {
                failed_ = true;
                return v;
            }
        } while (bit());
        return v;
    }

private:
    std::span<const std::uint8_t> packed_;
    unsigned tag_ = 0;
    int unused_bits_ = 0;
    bool failed_ = false;
};

} // namespace

void WorkMemory::begin_block(std::uint32_t size) {
    if (end_ + size > std::uint64_t{1} << 32) {
        slots_.fill(0);
        end_ = 1;
    }
    first_ = static_cast<std::uint32_t>(end_);
    end_ += size;
}

std::size_t Pack(std::span<const std::uint8_t> source, std::span<std::uint8_t> packed, WorkMemory& memory) {
    if (packed.size() < Max_Packed_Size(source.size())) throw errors::RANGE_ERROR("no room for the packed block");
    if (source.empty()) return 0;
    memory.begin_block(checked::to<std::uint32_t>(source.size()));

    Encoder encoder(packed.data());
    encoder.put_byte(source[0]);
    std::size_t noted = 0; // all positions below this one have been noted in the work memory
    std::size_t current = 1;
    while (source.size() - current > shortest_copy) {
        for (; noted < current; ++noted) memory.note(slot_of(source, noted), static_cast<std::uint32_t>(noted));
        const auto earlier = memory.find(slot_of(source, current));
        const std::size_t length = earlier ? common_length(source, *earlier, current) : 0;
        if (length >= shortest_copy && current - *earlier <= longest_distance) {
            encoder.put_copy(length, current - *earlier);
            current += length;
        } else {
            encoder.put_literal(source[current++]);
        }
    }
    for (const std::uint8_t byte : source.subspan(current)) encoder.put_literal(byte);
    return encoder.finish();
}

bool Depack(std::span<const std::uint8_t> packed, std::span<std::uint8_t> block) {
    if (block.empty()) return packed.empty();
    Decoder decoder(packed);
    block[0] = decoder.byte();
    std::size_t at = 1;
    while (at < block.size() && !decoder.failed()) {
        if (!decoder.bit()) {
            block[at++] = decoder.byte();
            continue;
        }
        const std::uint64_t length = decoder.gamma() + 2;
        const std::uint64_t distance = (decoder.gamma() - 2) * 256 + decoder.byte() + 1;
        if (decoder.failed() || distance > at || length > block.size() - at) return false;
        // Copies byte by byte from the front, because the copy may overlap its own result.
        for (const std::size_t end = at + length; at < end; ++at) block[at] = block[at - distance];
    }
    return !decoder.failed() && decoder.at_end();
}

} // namespace blz
