// Serialisation streams in memory. CSTREAMBUFFERMEMORY uses a block that the caller owns, CSTREAMBUFFERDYNAMIC has memory of
// its own, which grows.
#pragma once

#include <concepts>
#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "base/errors.h"
#include "base/root_stream.h"

namespace stream_buf {

using E_STREAM_FULL = errors::Named<"STREAM_BUF.E_STREAM_FULL">;

namespace memory {

// Reads or fills a block of memory that the caller owns and keeps alive. The positions for reading and writing are independent:
// reading always returns the whole block, whatever has been written.
class CSTREAMBUFFERMEMORY : public root_stream::ROOT_STREAM {
public:
    // Throws a range error for a block of 2 GiB or more. A constant block can only be read: every write throws E_STREAM_FULL.
    explicit CSTREAMBUFFERMEMORY(std::span<const std::uint8_t> block);

    template <class Block>
    requires std::convertible_to<Block, std::span<std::uint8_t>>
    explicit CSTREAMBUFFERMEMORY(Block&& block) : CSTREAMBUFFERMEMORY(std::span<const std::uint8_t>(block)) { free_ = block; }

    std::size_t Read(std::span<std::uint8_t> buffer) override;

    // Throws E_STREAM_FULL when the block is too small. The bytes that fit have been written then.
    void Write(std::span<const std::uint8_t> bytes) override;

private:
    std::span<const std::uint8_t> unread_;
    std::span<std::uint8_t> free_;
};

} // namespace memory

namespace dynamic {

// Returns the bytes that were written to it, in the same order. Grows as needed.
class CSTREAMBUFFERDYNAMIC : public root_stream::ROOT_STREAM {
public:
    CSTREAMBUFFERDYNAMIC();

    std::size_t Read(std::span<std::uint8_t> buffer) override;

    // Throws STORAGE_ERROR when the stream would have more than 3.5 GiB. After an error, the stream is unchanged. `bytes` must
    // not be in the memory of this stream.
    void Write(std::span<const std::uint8_t> bytes) override;

    // The bytes that were written but not read yet. The caller may send them or change them in place. Valid until the next
    // write.
    std::span<const std::uint8_t> Data() const { return std::span(buffer_).subspan(read_); }
    std::span<std::uint8_t> Data() { return std::span(buffer_).subspan(read_); }
    std::size_t Length() const { return buffer_.size() - read_; }
    std::int32_t Length_Int() const; // throws a range error when the length does not fit

    // Deletes all bytes, but keeps the allocated memory.
    void Reset();

private:
    std::vector<std::uint8_t> buffer_;
    std::size_t read_ = 0;
};

} // namespace dynamic
} // namespace stream_buf
