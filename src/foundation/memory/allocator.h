// The one door through which the program takes and returns memory: its `operator new` and `delete` lead here.
//
// The environment variable KRV_ALLOCTYPE chooses the heap behind it, at the first allocation: "System" is the C heap,
// "OptimalHeap" (the default) the same with the small-block pool before it once that is initialised, "Mirelox" the debug heap.
// Unless pool, debug heap or trace are at work, a block costs one look at a flag more than in the C library.
//
// All this runs before `main` and in every thread, also for the database drivers: it needs no constructor to have run, and
// allocates nothing through the door itself.
#pragma once

#include <array>
#include <atomic>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <new>
#include <string_view>

#include "foundation/memory/debug_heap.h"
#include "foundation/memory/small_block_heap.h"

namespace allocator {

enum class THEAPMODE : std::uint8_t { System, OptimalHeap, Mirelox };
THEAPMODE Heap_Mode() noexcept;

// The storage error of the door. It holds its text in itself.
class HeapExhausted : public std::bad_alloc {
public:
    explicit HeapExhausted(std::size_t size) noexcept;
    const char* what() const noexcept override { return text_.data(); }

private:
    std::array<char, 80> text_{};
};

namespace detail {

// Why a block cannot go straight to the C library.
enum Detour : unsigned { mode_unread = 1, debug_heap = 2, pool = 4, trace = 8 };
inline constinit std::atomic<unsigned> detours = mode_unread;

void* alloc_by_detour(std::size_t size);
void free_by_detour(void* address) noexcept;

} // namespace detail

// At least one byte, aligned to 16. Raises HeapExhausted.
inline void* Alloc(std::size_t size) {
    if (detail::detours.load(std::memory_order_relaxed) == 0 && size <= PTRDIFF_MAX) [[likely]] {
        if (void* const address = std::malloc(size)) return address;
    }
    return detail::alloc_by_detour(size);
}

// Null does nothing.
inline void Free(void* address) noexcept {
    if (detail::detours.load(std::memory_order_relaxed) != 0) [[unlikely]]
        return detail::free_by_detour(address);
    std::free(address);
}

// A new block with the old one's bytes, as far as both reach. After a failure the old one stays.
void* Realloc(void* address, std::size_t size);

// Blocks with a larger alignment come from the C heap in every mode.
void* alloc_aligned(std::size_t size, std::align_val_t alignment);
void free_aligned(void* address) noexcept;

// On the debug heap the sum of the live blocks. Otherwise the C library's own figure, and the blocks in the pool.
std::uint64_t Bytes_In_Use() noexcept;

// --- the allocation trace; allocation_trace.h has its format

// 0, or the system's error code. A running trace keeps its file.
int Start_Trace(const char* path, std::string_view header) noexcept;
void Stop_Trace() noexcept;
bool Tracing() noexcept;

// --- the heaps behind the door

// In the mode OptimalHeap small blocks come from the pool from now on. Called while there is no second thread.
void Initialize_Pool(std::uint32_t excluded_thread) noexcept;
optimal_heap::Pool& Small_Block_Pool() noexcept;
// Empty in the other modes.
mirelox::Heap& Debug_Heap() noexcept;

} // namespace allocator
