// The debug heap finds blocks that are released twice, written to after their release, or never released.
//
// Each block is allocated on the C heap, with a record in front of it. The record stores the calls that allocated and released
// the block. A released block is filled with a known pattern and kept in a quarantine for some time, so that later changes can
// be found. Apart from these blocks, this code allocates no memory.
#pragma once

#include <cstddef>
#include <cstdint>
#include <mutex>
#include <string_view>

#include "foundation/memory/allocation_trace.h"

namespace mirelox {

using nralloctrace::Traceback;

struct Settings {
    bool no_fill = false;             // released blocks keep their content, and `Check_Overwrite` checks nothing
    bool print = false;               // writes progress marks to standard error
    std::int32_t quarantine_mb = 50;  // the size of the quarantine, without the records; 0 or less means no limit
    std::uint8_t fill_constant = 193; // the first byte of the pattern; also follows the byte 255
    bool dynamic_fill = true;         // each byte of the pattern is greater by 1 than the one before

    // Reads the environment variables KRNMX_NOFILL, KRNMX_PRINT, KRNMX_MAXMEM, KRNMX_OVWCONST and KRNMX_OVWDYNAMIC.
    static Settings from_environment() noexcept;

    std::uint8_t fill_after(std::uint8_t fill) const noexcept {
        return !dynamic_fill ? fill : fill == 255 ? fill_constant : static_cast<std::uint8_t>(fill + 1);
    }
};

// The record in front of the user's bytes.
struct alignas(16) Block {
    bool Freed_Mark = false;
    bool New_Mark = true;
    std::uint8_t Fill_Start = 0;
    std::size_t User_Size = 0;
    Traceback Alloc_Frames{};
    Traceback Free_Frames{};
    Block* previous = nullptr; // in the list of live blocks
    Block* next = nullptr;     // in the list of live blocks or in the quarantine

    std::uint8_t* user_area() noexcept { return reinterpret_cast<std::uint8_t*>(this + 1); }
    static Block& of(void* address) noexcept { return static_cast<Block*>(address)[-1]; }
};

// Any thread may use the heap after it has been initialised.
class Heap {
public:
    // The function that gets the report about a damaged block. It is called without the heap's lock. If it returns, the heap
    // continues to work.
    using Finding = void (*)(const char* report);

    constexpr Heap() = default;
    // Frees all blocks, also the live ones.
    ~Heap();

    // Also writes a banner with the settings to standard error.
    void Initialize(const Settings& settings, Finding finding) noexcept;

    // Returns null when the C heap is exhausted. Only this function removes old blocks from the quarantine.
    void* Allocate(std::size_t size, const Traceback& traceback) noexcept;
    // Releases a block. A second release of the same block is reported if the block is still in the quarantine.
    void Free(void* address, const Traceback& traceback) noexcept;
    // Not supported: writes an error message and returns null. `allocator::Realloc` copies the blocks itself.
    static void* Realloc() noexcept;

    static std::size_t Block_Size(void* address) noexcept { return Block::of(address).User_Size; }
    std::size_t Bytes_In_Use() noexcept;

    // Checks all blocks in the quarantine. If some were written to, there is one report for all of them. A summary is written
    // to standard error if there are such blocks, or if `verbose` is True.
    void Check_Overwrite(bool verbose) noexcept;
    // Writes the calls that allocated and released the block to standard error.
    static void Print_Tracebacks(void* address) noexcept;

    // Marks all live blocks as old.
    void Mark() noexcept;
    // Writes all live blocks that are not marked as old to a trace file, in the order of their allocation. Returns 0 or the
    // system's error code.
    int Dump(const char* path, std::string_view header) noexcept;

private:
    struct List {
        Block* first = nullptr;
        Block* last = nullptr;
        std::size_t bytes = 0; // without the records

        void append(Block& block) noexcept;
        void remove(Block& block) noexcept;
    };

    void progress(std::string_view mark) const noexcept;
    void shorten_quarantine() noexcept;
    void put_in_quarantine(Block& block) noexcept;

    Settings settings_;
    Finding finding_ = nullptr;

    std::mutex lock_; // guards the members below, and the records of all blocks
    List live_;
    List quarantine_;
    std::uint8_t current_fill_ = 0;
};

} // namespace mirelox
