// Allocates and releases all memory of the program: `operator new` and `operator delete` use these functions.
//
// The environment variable KRV_ALLOCTYPE selects the heap. It is read at the first allocation:
// - "System": the C heap
// - "OptimalHeap" (the default): the C heap, but small blocks come from a pool once that is initialised
// - "Mirelox": the debug heap
//
// While the pool, the debug heap and the trace are not in use, an allocation costs only the check of one flag more than
// `malloc`.
//
// These functions also run before `main` and in every thread, also for the database drivers. Therefore, they need no
// constructor to have run, and they must not allocate memory with `operator new` themselves.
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

// The exception for exhausted memory. Its text is stored inside the object, so it needs no memory.
class HeapExhausted : public std::bad_alloc {
public:
    explicit HeapExhausted(std::size_t size) noexcept;
    const char* what() const noexcept override { return text_.data(); }

private:
    std::array<char, 80> text_{};
};

namespace detail {

// The reasons why an allocation cannot simply call `malloc`.
enum Detour : unsigned { mode_unread = 1, debug_heap = 2, pool = 4, trace = 8 };
inline constinit std::atomic<unsigned> detours = mode_unread;

void* alloc_by_detour(std::size_t size);
void free_by_detour(void* address) noexcept;

} // namespace detail

// Allocates at least one byte, aligned to 16 bytes. Throws HeapExhausted.
inline void* Alloc(std::size_t size) {
    if (detail::detours.load(std::memory_order_relaxed) == 0 && size <= PTRDIFF_MAX) [[likely]] {
        if (void* const address = std::malloc(size)) return address;
    }
    return detail::alloc_by_detour(size);
}

// Does nothing for a null pointer.
inline void Free(void* address) noexcept {
    if (detail::detours.load(std::memory_order_relaxed) != 0) [[unlikely]]
        return detail::free_by_detour(address);
    std::free(address);
}

// Allocates a new block, copies the bytes of the old one as far as they fit, and releases the old one. After an error, the old
// block is unchanged.
void* Realloc(void* address, std::size_t size);

// Blocks with a larger alignment always come from the C heap.
void* alloc_aligned(std::size_t size, std::align_val_t alignment);
void free_aligned(void* address) noexcept;

// Returns the number of allocated bytes. With the debug heap, this is the total size of its live blocks. Otherwise, it is the
// figure of the C library plus the blocks in the pool.
std::uint64_t Bytes_In_Use() noexcept;

// --- the allocation trace; allocation_trace.h describes its format

// Returns 0 or the system's error code. Does nothing when a trace is already running.
int Start_Trace(const char* path, std::string_view header) noexcept;
void Stop_Trace() noexcept;
bool Tracing() noexcept;

// --- the heaps

// From now on, small blocks come from the pool if the mode is OptimalHeap. To be called before a second thread exists.
void Initialize_Pool(std::uint32_t excluded_thread) noexcept;
optimal_heap::Pool& Small_Block_Pool() noexcept;
// The debug heap is empty if the mode is not Mirelox.
mirelox::Heap& Debug_Heap() noexcept;

} // namespace allocator
