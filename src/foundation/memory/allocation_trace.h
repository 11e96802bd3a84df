// The file of the allocation trace, which the debug heap's dump has too. Numbers are little-endian.
//
//     file       = header 00 width:u32 {allocation | release}        the width is 4
//     allocation = "m" address:u32 size:u32 count:u32 count*frame:u32
//     release    = "f" address:u32 size:u32
//
// Addresses are their low 32 bits, sizes are clamped. Frames are return addresses as the program's link map knows them,
// innermost first. Nothing here allocates.
#pragma once

#include <array>
#include <atomic>
#include <cstddef>
#include <cstdint>
#include <mutex>
#include <span>
#include <string_view>

#include "platform/terminal/plain_output.h"

namespace nralloctrace {

// The calls that led to a place.
struct Traceback {
    std::uint32_t count = 0;
    std::array<std::uintptr_t, 32> addresses{};

    static Traceback here() noexcept;
    std::span<const std::uintptr_t> frames() const noexcept { return {addresses.data(), count}; }
};

// 0, or the system's error code. The header ends at its first zero byte, if it has one.
int begin_file(platform::PlainFile& file, const char* path, std::string_view header) noexcept;
void put_allocation(platform::PlainFile& file, const void* address, std::size_t size,
                    std::span<const std::uintptr_t> frames) noexcept;

// A trace that any thread may write to. Write errors are ignored: a full disk cuts it.
class Trace {
public:
    static constexpr std::size_t most_frames = 20;

    // 0, or the system's error code. A trace that is open keeps its file.
    int Open(const char* path, std::string_view header) noexcept;
    void Close() noexcept;
    bool Is_Open() const noexcept { return open_.load(std::memory_order_relaxed); }

    // Nothing while it is not open. A block is traced after it was taken and before it is given back, so that the records of
    // one address alternate.
    void Trace_Alloc(const void* address, std::size_t size) noexcept;
    void Trace_Free(const void* address, std::size_t size) noexcept;

private:
    std::atomic<bool> open_ = false;
    std::mutex lock_; // guards the file
    platform::PlainFile file_;
};

} // namespace nralloctrace
