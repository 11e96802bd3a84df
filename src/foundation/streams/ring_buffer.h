// A byte ring in memory that two processes share: one writes, the other reads, without a lock.
//
// The layout is the peer's, too. The counters count all bytes since the ring was made, modulo 2^32; byte k of the stream lies
// at k modulo the ring's size. Each counter has one writer and a cache line of its own. A side keeps a copy of the other's
// counter and looks at the counter itself only when the copy says that there is nothing to do.
//
// A span never reaches beyond the ring, whatever the peer has put into the counters.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>

namespace ring_buffer {

inline constexpr std::size_t Data_Size = 262'144;
inline constexpr std::size_t Block_Size = 262'632;

// The place of the ring in shared memory; new memory, all zeros, is an empty ring.
struct Ring {
    std::array<std::uint8_t, 80> channel_names; // the channel's own
    std::uint32_t Read_Count;                   // bytes consumed; the reader's
    std::array<std::uint8_t, 64> unused_1;
    std::uint32_t Read_Count_Copy; // the writer's
    std::array<std::uint8_t, 64> unused_2;
    std::uint32_t Write_Count; // bytes produced; the writer's
    std::array<std::uint8_t, 64> unused_3;
    std::uint32_t Write_Count_Copy; // the reader's
    std::array<std::uint8_t, 200> unused_4;
    std::array<std::uint8_t, Data_Size> Ring_Data;
};
static_assert(offsetof(Ring, Read_Count) == 80 && offsetof(Ring, Read_Count_Copy) == 148);
static_assert(offsetof(Ring, Write_Count) == 216 && offsetof(Ring, Write_Count_Copy) == 284);
static_assert(offsetof(Ring, Ring_Data) == 488 && sizeof(Ring) == Block_Size);

// Empties the ring; nobody may use it at that time.
void Reset(Ring& ring);

// The writer: the free bytes from the write position on, up to the end of the ring's data; none when the ring is full. `n`
// bytes, at most the span, are then given to the reader.
std::span<std::uint8_t> Write_Span(Ring& ring);
void Commit_Write(Ring& ring, std::size_t n);
// How much the writer could write now, in one span or two.
std::size_t free_bytes(Ring& ring);

// The reader: the bytes that wait from the read position on, up to the end of the ring's data; none when the ring is empty. `n`
// bytes, at most the span, are then given back to the writer.
std::span<const std::uint8_t> Read_Span(Ring& ring);
void Commit_Read(Ring& ring, std::size_t n);

} // namespace ring_buffer
