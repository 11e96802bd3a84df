// A ring buffer in memory that two processes share: one process writes, the other one reads. No lock is needed.
//
// The peer uses the same memory layout, so it must not change. The counters count all bytes since the ring was created, modulo
// 2^32. Byte k of the stream is at the index k modulo the size of the ring. Only one of the two processes writes to each
// counter, and each counter has a cache line of its own. Each process also keeps a copy of the other one's counter. It reads
// the original only when, according to the copy, it could not write or read anything.
//
// A span is always inside the ring, even if the peer writes invalid values to the counters.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>

namespace ring_buffer {

inline constexpr std::size_t Data_Size = 262'144;
inline constexpr std::size_t Block_Size = 262'632;

// The memory layout of the ring. New shared memory, which is all zeros, is an empty ring.
struct Ring {
    std::array<std::uint8_t, 80> channel_names; // used by the channel that owns the ring
    std::uint32_t Read_Count;                   // bytes that were read; changed by the reader
    std::array<std::uint8_t, 64> unused_1;
    std::uint32_t Read_Count_Copy; // changed by the writer
    std::array<std::uint8_t, 64> unused_2;
    std::uint32_t Write_Count; // bytes that were written; changed by the writer
    std::array<std::uint8_t, 64> unused_3;
    std::uint32_t Write_Count_Copy; // changed by the reader
    std::array<std::uint8_t, 200> unused_4;
    std::array<std::uint8_t, Data_Size> Ring_Data;
};
static_assert(offsetof(Ring, Read_Count) == 80 && offsetof(Ring, Read_Count_Copy) == 148);
static_assert(offsetof(Ring, Write_Count) == 216 && offsetof(Ring, Write_Count_Copy) == 284);
static_assert(offsetof(Ring, Ring_Data) == 488 && sizeof(Ring) == Block_Size);

// Empties the ring. Nobody else may use the ring at that time.
void Reset(Ring& ring);

// For the writer. `Write_Span` returns the free bytes from the writing position to the end of the ring's data; the span is
// empty when the ring is full. `Commit_Write` then passes the first `n` bytes of this span to the reader.
std::span<std::uint8_t> Write_Span(Ring& ring);
void Commit_Write(Ring& ring, std::size_t n);
// Returns how many bytes the writer could write now. They may need two spans.
std::size_t free_bytes(Ring& ring);

// For the reader. `Read_Span` returns the unread bytes from the reading position to the end of the ring's data; the span is
// empty when the ring is empty. `Commit_Read` then frees the first `n` bytes of this span for the writer.
std::span<const std::uint8_t> Read_Span(Ring& ring);
void Commit_Read(Ring& ring, std::size_t n);

} // namespace ring_buffer
