// Serialisation streams in memory: one over a block that the caller owns, one that grows.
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

// Reads or fills a block of memory that the caller owns and keeps alive. The two positions know nothing of each other: reading
// delivers the block to its end, whatever has been written.
class CSTREAMBUFFERMEMORY : public root_stream::ROOT_STREAM {
public:
    // A block of 2 GiB or more is a range error. A block that is constant can only be read; it is full for every write.
    explicit CSTREAMBUFFERMEMORY(std::span<const std::uint8_t> block);

    template <class Block>
    requires std::convertible_to<Block, std::span<std::uint8_t>>
    explicit CSTREAMBUFFERMEMORY(Block&& block) : CSTREAMBUFFERMEMORY(std::span<const std::uint8_t>(block)) { free_ = block; }

    std::size_t Read(std::span<std::uint8_t> buffer) override;

    // E_STREAM_FULL when the block ends first; the bytes that fit have then been stored.
    void Write(std::span<const std::uint8_t> bytes) override;

private:
    std::span<const std::uint8_t> unread_;
    std::span<std::uint8_t> free_;
};

} // namespace memory

namespace dynamic {

// Delivers what has been written into it, in that order, and grows as needed.
class CSTREAMBUFFERDYNAMIC : public root_stream::ROOT_STREAM {
public:
    CSTREAMBUFFERDYNAMIC();

    std::size_t Read(std::span<std::uint8_t> buffer) override;

    // STORAGE_ERROR beyond 3.5 GiB; a write that fails changes nothing. `bytes` may not be the stream's own.
    void Write(std::span<const std::uint8_t> bytes) override;

    // The bytes written and not yet read, to send or to change in place; valid until the next write.
    std::span<const std::uint8_t> Data() const { return std::span(buffer_).subspan(read_); }
    std::span<std::uint8_t> Data() { return std::span(buffer_).subspan(read_); }
    std::size_t Length() const { return buffer_.size() - read_; }
    std::int32_t Length_Int() const; // a range error when it does not fit

    // Forgets all bytes and keeps the memory.
    void Reset();

private:
    std::vector<std::uint8_t> buffer_;
    std::size_t read_ = 0;
};

} // namespace dynamic
} // namespace stream_buf
