// Binary large objects. A BLOB owns a block of bytes; messages, files and certificates contain BLOBs.
//
//     blob = length (signed 32 bits), that many bytes
//
// There are two kinds of empty BLOBs: a null BLOB has no block, another one has a block without bytes. They are not equal. Both
// are written with the length 0. The length 0 is read as a null BLOB, a negative length as a block without bytes.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "base/root_stream.h"

namespace controlledblob {

struct CBLOB {
    using Block = std::vector<std::uint8_t>;

    // To give the BLOB a block, use `Data = std::move(block)`. To make it null, use `Data.reset()`.
    std::optional<Block> Data;

    // Returns a BLOB with a copy of the bytes. Without bytes, the BLOB is null.
    static CBLOB Create(std::span<const std::uint8_t> bytes);

    // Empty for a null BLOB.
    std::span<const std::uint8_t> bytes() const {
        if (!Data) return {};
        return *Data;
    }
    std::size_t size() const { return bytes().size(); }

    // Throws a range error, before anything is written, when the length does not fit into 32 bits.
    void put(root_stream::ROOT_STREAM& stream) const;
    // After an error, the BLOB is unchanged.
    void get(root_stream::ROOT_STREAM& stream);

    bool operator==(const CBLOB&) const = default;
};

// Appends bytes. They may also be bytes of the same BLOB. A null BLOB gets a block, even if there are no bytes to append.
// Throws a range error when the new length would not fit into 32 bits. After an error, the BLOB is unchanged.
void Append(CBLOB& blob, std::span<const std::uint8_t> bytes);

} // namespace controlledblob
