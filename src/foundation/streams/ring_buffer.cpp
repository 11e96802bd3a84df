#include "foundation/streams/ring_buffer.h"

#include <algorithm>
#include <atomic>

namespace ring_buffer {

namespace {

using Counter = std::atomic_ref<std::uint32_t>;
static_assert(Counter::is_always_lock_free); // the peer is another process

constexpr std::uint32_t size = Data_Size;

// `own` reads a counter that only this process changes, so it needs no memory ordering. `other` reads the peer's counter. It
// makes sure that the counter is read before the bytes that the counter refers to.
std::uint32_t own(std::uint32_t& counter) { return Counter(counter).load(std::memory_order_relaxed); }
std::uint32_t other(std::uint32_t& counter) { return Counter(counter).load(std::memory_order_acquire); }

void advance(std::uint32_t& counter, std::size_t n) {
    Counter(counter).store(own(counter) + static_cast<std::uint32_t>(n), std::memory_order_release);
}

std::span<std::uint8_t> span_at(Ring& ring, std::uint32_t count, std::uint32_t length) {
    const std::uint32_t position = count % size;
    return std::span(ring.Ring_Data).subspan(position, std::min(length, size - position));
}

} // namespace

void Reset(Ring& ring) { ring.Read_Count = ring.Read_Count_Copy = ring.Write_Count = ring.Write_Count_Copy = 0; }

std::span<std::uint8_t> Write_Span(Ring& ring) {
    const std::uint32_t written = own(ring.Write_Count);
    if (ring.Read_Count_Copy + size == written) ring.Read_Count_Copy = other(ring.Read_Count);
    return span_at(ring, written, ring.Read_Count_Copy + size - written);
}

void Commit_Write(Ring& ring, std::size_t n) { advance(ring.Write_Count, n); }

std::size_t free_bytes(Ring& ring) { return size - std::min(size, own(ring.Write_Count) - other(ring.Read_Count)); }

std::span<const std::uint8_t> Read_Span(Ring& ring) {
    const std::uint32_t read = own(ring.Read_Count);
    if (ring.Write_Count_Copy == read) ring.Write_Count_Copy = other(ring.Write_Count);
    return span_at(ring, read, ring.Write_Count_Copy - read);
}

void Commit_Read(Ring& ring, std::size_t n) { advance(ring.Read_Count, n); }

} // namespace ring_buffer
