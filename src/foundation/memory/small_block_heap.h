// A fixed pool of equal cells for small blocks, in front of the C heap. It is inert until it is initialised.
#pragma once

#include <array>
#include <atomic>
#include <cstddef>
#include <cstdint>
#include <mutex>
#include <span>

namespace optimal_heap {

inline constexpr std::uint32_t Largest_Request = 56;
inline constexpr std::uint32_t Cell_Count = 163'840; // of the process's own pool

// Threads are known by `platform::thread_number`.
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
    std::uint32_t Failures = 0;    // requests that met no free cell
    std::uint32_t Largest_Request = 0;
    std::uint32_t Cell_Count = 0;
    std::uint32_t Excluded_Thread = no_thread;
    bool operator==(const TSTATISTICS&) const = default;
};

// Any thread may use it.
class Pool {
public:
    // The cells stay the caller's, and are not touched before `Initialize`.
    constexpr explicit Pool(std::span<Cell> cells) : cells_(cells) {}

    // Enables the pool for all threads but this one. A later call only names another.
    void Initialize(std::uint32_t excluded_thread) noexcept;
    void Enable() noexcept { enabled_ = initialised_.load(); }
    void Disable() noexcept { enabled_ = false; }

    // Null when the pool cannot or may not serve the request. The cell that was released last is given out first.
    void* Allocate(std::size_t size) noexcept;
    // The size that was asked for, at least 1; 0 for an address that is not the pool's.
    std::size_t Block_Size(const void* address) const noexcept;
    // Gives the same, after the cell has gone back.
    std::size_t Free(void* address) noexcept;

    std::size_t Bytes_In_Use() noexcept;
    // All zero before `Initialize`.
    TSTATISTICS Statistics() noexcept;

private:
    Cell* cell_of(const void* address) const noexcept;

    const std::span<Cell> cells_;
    std::atomic<bool> initialised_ = false;
    std::atomic<bool> enabled_ = false;
    std::atomic<std::uint32_t> excluded_thread_ = no_thread;

    std::mutex lock_; // guards what follows
    Cell* free_list_ = nullptr;
    TSTATISTICS counts_;
    std::size_t bytes_ = 0;
};

} // namespace optimal_heap
