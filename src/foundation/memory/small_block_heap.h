// A pool of memory cells of equal size, from which small blocks are allocated faster than from the C heap. It does nothing
// until it is initialised.
#pragma once

#include <array>
#include <atomic>
#include <cstddef>
#include <cstdint>
#include <mutex>
#include <span>

namespace optimal_heap {

inline constexpr std::uint32_t Largest_Request = 56;
inline constexpr std::uint32_t Cell_Count = 163'840; // the size of the process's own pool

// Threads are identified by `platform::thread_number`. No thread has the number 0.
inline constexpr std::uint32_t no_thread = 0;

struct Cell {
    Cell* Next_Cell;
    std::uint32_t Request_Size;
    alignas(16) std::array<std::byte, Largest_Request> user_area;
};

struct TSTATISTICS {
    bool Enabled = false;
    std::uint32_t In_Use = 0;
    std::uint32_t Peak = 0;
    std::uint32_t Allocations = 0; // since the statistics were last read
    std::uint32_t Failures = 0;    // requests for which there was no free cell
    std::uint32_t Largest_Request = 0;
    std::uint32_t Cell_Count = 0;
    std::uint32_t Excluded_Thread = no_thread;
    bool operator==(const TSTATISTICS&) const = default;
};

// Any thread may use the pool.
class Pool {
public:
    // The caller owns the cells. They are not accessed before `Initialize`.
    constexpr explicit Pool(std::span<Cell> cells) : cells_(cells) {}

    // Enables the pool for all threads except this one. A later call only changes the excluded thread.
    void Initialize(std::uint32_t excluded_thread) noexcept;
    void Enable() noexcept { enabled_ = initialised_.load(); }
    void Disable() noexcept { enabled_ = false; }

    // Returns null when the block is too large, there is no free cell, or the pool is disabled for the calling thread. The cell
    // that was released last is used first.
    void* Allocate(std::size_t size) noexcept;
    // Returns the size that was requested for the block (at least 1), or 0 when the address does not belong to the pool.
    std::size_t Block_Size(const void* address) const noexcept;
    // Releases the cell. Returns the same as `Block_Size`.
    std::size_t Free(void* address) noexcept;

    std::size_t Bytes_In_Use() noexcept;
    // All figures are zero before `Initialize`.
    TSTATISTICS Statistics() noexcept;

private:
    Cell* cell_of(const void* address) const noexcept;

    const std::span<Cell> cells_;
    std::atomic<bool> initialised_ = false;
    std::atomic<bool> enabled_ = false;
    std::atomic<std::uint32_t> excluded_thread_ = no_thread;

    std::mutex lock_; // guards the members below
    Cell* free_list_ = nullptr;
    TSTATISTICS counts_;
    std::size_t bytes_ = 0;
};

} // namespace optimal_heap
