#include "foundation/memory/small_block_heap.h"

#include <algorithm>
#include <ranges>
#include <utility>

#include "platform/thread.h"

namespace optimal_heap {

void Pool::Initialize(std::uint32_t excluded_thread) noexcept {
    const std::scoped_lock guard(lock_);
    excluded_thread_ = excluded_thread;
    if (initialised_) return;
    for (Cell& cell : cells_ | std::views::reverse) cell.Next_Cell = std::exchange(free_list_, &cell);
    initialised_ = true;
    Enable();
}

void* Pool::Allocate(std::size_t size) noexcept {
    if (size > Largest_Request || !enabled_ || excluded_thread_ == platform::thread_number()) return nullptr;
    const std::scoped_lock guard(lock_);
    if (!free_list_) {
        ++counts_.Failures;
        return nullptr;
    }
    Cell& cell = *std::exchange(free_list_, free_list_->Next_Cell);
    cell.Request_Size = std::max(static_cast<std::uint32_t>(size), 1U);
    bytes_ += cell.Request_Size;
    ++counts_.Allocations;
    counts_.Peak = std::max(counts_.Peak, ++counts_.In_Use);
    return cell.user_area.data();
}

Cell* Pool::cell_of(const void* address) const noexcept {
    // For an address before the pool, the unsigned subtraction gives a very large offset, which is outside the pool, too.
    const std::uintptr_t offset = reinterpret_cast<std::uintptr_t>(address) - reinterpret_cast<std::uintptr_t>(cells_.data());
    return initialised_ && offset < cells_.size_bytes() ? &cells_[offset / sizeof(Cell)] : nullptr;
}

std::size_t Pool::Block_Size(const void* address) const noexcept {
    const Cell* const cell = cell_of(address);
    return cell ? cell->Request_Size : 0;
}

std::size_t Pool::Free(void* address) noexcept {
    Cell* const cell = cell_of(address);
    if (!cell) return 0;
    const std::scoped_lock guard(lock_);
    cell->Next_Cell = std::exchange(free_list_, cell);
    --counts_.In_Use;
    bytes_ -= cell->Request_Size;
    return cell->Request_Size;
}

std::size_t Pool::Bytes_In_Use() noexcept {
    const std::scoped_lock guard(lock_);
    return bytes_;
}

TSTATISTICS Pool::Statistics() noexcept {
    const std::scoped_lock guard(lock_);
    if (!initialised_) return {};
    TSTATISTICS statistics = counts_;
    counts_.Allocations = 0;
    statistics.Enabled = enabled_;
    statistics.Largest_Request = Largest_Request;
    statistics.Cell_Count = static_cast<std::uint32_t>(cells_.size());
    statistics.Excluded_Thread = excluded_thread_;
    return statistics;
}

} // namespace optimal_heap
