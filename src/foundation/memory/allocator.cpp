#include "foundation/memory/allocator.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <mutex>

#include "foundation/memory/debug_heap_slots.h"
#include "platform/faults/crash_signals.h"
#include "platform/memory.h"
#include "platform/process_figures.h"
#include "platform/terminal/plain_output.h"

namespace allocator {

namespace {

using detail::detours;
using nralloctrace::Traceback;

// A heap that is never destroyed, because blocks are still released while the process ends.
union LastingHeap {
    constexpr LastingHeap() : heap() {}
    ~LastingHeap() {}
    mirelox::Heap heap;
};

constinit std::mutex mode_lock;
constinit THEAPMODE mode = THEAPMODE::OptimalHeap;
constinit std::array<optimal_heap::Cell, optimal_heap::Cell_Count> cells{}; // uses no real memory until the pool is initialised
constinit optimal_heap::Pool pool(cells);
constinit LastingHeap debug;
constinit nralloctrace::Trace trace;

// Reports a damaged block and ends the process. The report first goes to standard error, which needs no lock. The console comes
// after that, because the thread that releases the block may hold any lock.
void end_with_finding(const char* report) {
    platform::limit_report_time();
    platform::write_error(report);
    if (const auto to_console = krnmp::report_finding.load()) to_console(report);
    platform::end_process(2);
}

bool asked_for(std::string_view name) {
    const char* const value = std::getenv("KRV_ALLOCTYPE");
    return value && std::ranges::equal(std::string_view(value), name, [](char a, char b) { return (a | 0x20) == (b | 0x20); });
}

void read_mode() {
    const std::scoped_lock guard(mode_lock);
    if ((detours & detail::mode_unread) == 0) return;
    if (asked_for("System")) mode = THEAPMODE::System;
    if (asked_for("Mirelox")) {
        mode = THEAPMODE::Mirelox;
        debug.heap.Initialize(mirelox::Settings::from_environment(), &end_with_finding);
        krnmp::overwrite_check = [](bool verbose) { debug.heap.Check_Overwrite(verbose); };
        detours |= detail::debug_heap;
    }
    detours &= ~detail::mode_unread;
}

// Returns the size of a block, as the heap that has allocated the block counts it.
std::size_t counted_size(void* address) {
    if (Heap_Mode() == THEAPMODE::Mirelox) return mirelox::Heap::Block_Size(address);
    const std::size_t in_pool = pool.Block_Size(address);
    return in_pool > 0 ? in_pool : platform::usable_size(address);
}

void* take(std::size_t size) {
    if (Heap_Mode() == THEAPMODE::Mirelox) return debug.heap.Allocate(size, Traceback::here());
    void* const cell = mode == THEAPMODE::OptimalHeap ? pool.Allocate(size) : nullptr;
    return cell ? cell : std::malloc(size);
}

} // namespace

THEAPMODE Heap_Mode() noexcept {
    if (detours & detail::mode_unread) read_mode();
    return mode;
}

HeapExhausted::HeapExhausted(std::size_t size) noexcept {
    if (size > PTRDIFF_MAX) {
        std::snprintf(text_.data(), text_.size(), "object too large");
    } else {
        std::snprintf(text_.data(), text_.size(), "Heap exhausted. Failed to allocate %zu bytes.", size);
    }
}

void* detail::alloc_by_detour(std::size_t size) {
    size = std::max<std::size_t>(size, 1);
    void* const address = size <= PTRDIFF_MAX ? take(size) : nullptr;
    if (!address) throw HeapExhausted(size);
    if (Tracing()) allocator::trace.Trace_Alloc(address, counted_size(address));
    return address;
}

void detail::free_by_detour(void* address) noexcept {
    if (!address) return;
    if (Tracing()) allocator::trace.Trace_Free(address, counted_size(address));
    if (Heap_Mode() == THEAPMODE::Mirelox) return debug.heap.Free(address, Traceback::here());
    if (allocator::pool.Free(address) == 0) std::free(address);
}

void* Realloc(void* address, std::size_t size) {
    void* const moved = Alloc(size);
    if (address) std::memcpy(moved, address, std::min(counted_size(address), size));
    Free(address);
    return moved;
}

void* alloc_aligned(std::size_t size, std::align_val_t alignment) {
    const auto unit = static_cast<std::size_t>(alignment);
    size = std::max<std::size_t>(size, 1);
    void* const address = size <= PTRDIFF_MAX ? std::aligned_alloc(unit, (size + unit - 1) / unit * unit) : nullptr;
    if (!address) throw HeapExhausted(size);
    if (Tracing()) trace.Trace_Alloc(address, platform::usable_size(address));
    return address;
}

void free_aligned(void* address) noexcept {
    if (address && Tracing()) trace.Trace_Free(address, platform::usable_size(address));
    std::free(address);
}

std::uint64_t Bytes_In_Use() noexcept {
    return Heap_Mode() == THEAPMODE::Mirelox ? debug.heap.Bytes_In_Use() : platform::allocated_bytes() + pool.Bytes_In_Use();
}

int Start_Trace(const char* path, std::string_view header) noexcept {
    // The flag is set before the trace is opened. Otherwise, the trace could contain the allocation of a block but miss its
    // release.
    detours |= detail::trace;
    const int error = trace.Open(path, header);
    if (error != 0) detours &= ~detail::trace;
    return error;
}

void Stop_Trace() noexcept {
    trace.Close();
    detours &= ~detail::trace;
}

bool Tracing() noexcept { return trace.Is_Open(); }

void Initialize_Pool(std::uint32_t excluded_thread) noexcept {
    detours |= detail::pool;
    pool.Initialize(excluded_thread);
}

optimal_heap::Pool& Small_Block_Pool() noexcept { return pool; }

mirelox::Heap& Debug_Heap() noexcept { return debug.heap; }

} // namespace allocator
