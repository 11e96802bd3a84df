// The file format of the allocation trace, and a trace that writes it. The dump of the debug heap uses the same format. All
// numbers are little-endian.
//
//     file       = header 00 width:u32 {allocation | release}        the width is 4
//     allocation = "m" address:u32 size:u32 count:u32 count*frame:u32
//     release    = "f" address:u32 size:u32
//
// Only the low 32 bits of an address are written. A size that does not fit is written as the largest number. The frames are the
// return addresses of the calls, innermost first, as addresses in the program's link map. Nothing here allocates memory.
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

// The calls that led to a place in the code.
struct Traceback {
    std::uint32_t count = 0;
    std::array<std::uintptr_t, 32> addresses{};

    static Traceback here() noexcept;
    std::span<const std::uintptr_t> frames() const noexcept { return {addresses.data(), count}; }
};

// Creates the file and writes the header up to its first zero byte. Returns 0 or the system's error code.
int begin_file(platform::PlainFile& file, const char* path, std::string_view header) noexcept;
void put_allocation(platform::PlainFile& file, const void* address, std::size_t size,
                    std::span<const std::uintptr_t> frames) noexcept;

// A trace that any thread may write to. Write errors are ignored, so the file is incomplete when the disk is full.
class Trace {
public:
    static constexpr std::size_t most_frames = 20;

    // Returns 0 or the system's error code. Does nothing when the trace is already open.
    int Open(const char* path, std::string_view header) noexcept;
    void Close() noexcept;
    bool Is_Open() const noexcept { return open_.load(std::memory_order_relaxed); }

    // These functions do nothing while the trace is not open. To be called after a block was allocated and before it is
    // released. Thus, allocations and releases of the same address alternate in the file.
    void Trace_Alloc(const void* address, std::size_t size) noexcept;
    void Trace_Free(const void* address, std::size_t size) noexcept;

private:
    std::atomic<bool> open_ = false;
    std::mutex lock_; // guards the file
    platform::PlainFile file_;
};

} // namespace nralloctrace
