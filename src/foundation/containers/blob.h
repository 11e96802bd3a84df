// Binary large objects: a value that owns a block of bytes, as messages, files and certificates carry them.
//
//     blob = length (signed 32 bits), that many bytes
//
// There are two empty BLOBs: the null one, which has no block, and the one with a block of no bytes. Both are written as length
// 0, which reads as null; a negative length reads as a block of no bytes. They are not equal.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "base/root_stream.h"

namespace controlledblob {

struct CBLOB {
    using Block = std::vector<std::uint8_t>;

    // Give the BLOB a block with `Data = std::move(block)`, make it null with `Data.reset()`.
    std::optional<Block> Data;

    // A copy of the bytes; null when there are none.
    static CBLOB Create(std::span<const std::uint8_t> bytes);

    // Empty for a null BLOB.
    std::span<const std::uint8_t> bytes() const {
        if (!Data) return {};
        return *Data;
    }
    std::size_t size() const { return bytes().size(); }

    // A range error before anything is written when the length does not fit.
    void put(root_stream::ROOT_STREAM& stream) const;
    // A failure leaves the BLOB as it was.
    void get(root_stream::ROOT_STREAM& stream);

    bool operator==(const CBLOB&) const = default;
};

// Appends bytes, which may be the BLOB's own; a null BLOB gets a block, even for no bytes. A range error when the BLOB would
// grow beyond what its length can say; a failure leaves it as it was.
void Append(CBLOB& blob, std::span<const std::uint8_t> bytes);

} // namespace controlledblob
