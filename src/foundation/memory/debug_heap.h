// The debug heap: finds blocks that are released twice, written after their release, or never released.
//
// Each block comes from the C heap with a record before it, which keeps the calls that took and released it. A released block
// is filled with a known pattern and kept in a quarantine for a while. Nothing here allocates otherwise.
#pragma once

#include <cstddef>
#include <cstdint>
#include <mutex>
#include <string_view>

#include "foundation/memory/allocation_trace.h"

namespace mirelox {

using nralloctrace::Traceback;

struct Settings {
    bool no_fill = false;             // released blocks keep their bytes, and the check does nothing
    bool print = false;               // progress marks on the standard error output
    std::int32_t quarantine_mb = 50;  // of the users' bytes; 0 or less keeps all blocks
    std::uint8_t fill_constant = 193; // the first byte of the pattern, and the one after 255
    bool dynamic_fill = true;         // the pattern counts up

    // KRNMX_NOFILL, KRNMX_PRINT, KRNMX_MAXMEM, KRNMX_OVWCONST and KRNMX_OVWDYNAMIC.
    static Settings from_environment() noexcept;

    std::uint8_t fill_after(std::uint8_t fill) const noexcept {
        return !dynamic_fill ? fill : fill == 255 ? fill_constant : static_cast<std::uint8_t>(fill + 1);
    }
};

// What stands before the user's bytes.
struct alignas(16) Block {
    bool Freed_Mark = false;
    bool New_Mark = true;
    std::uint8_t Fill_Start = 0;
    std::size_t User_Size = 0;
    Traceback Alloc_Frames{};
    Traceback Free_Frames{};
    Block* previous = nullptr; // among the live blocks
    Block* next = nullptr;     // there, or in the quarantine

    std::uint8_t* user_area() noexcept { return reinterpret_cast<std::uint8_t*>(this + 1); }
    static Block& of(void* address) noexcept { return static_cast<Block*>(address)[-1]; }
};

// Any thread may use it, once it is initialised.
class Heap {
public:
    // Gets the report about a damaged block, outside the heap's lock. When it returns, the heap goes on.
    using Finding = void (*)(const char* report);

    constexpr Heap() = default;
    // Gives all blocks back, also the live ones.
    ~Heap();

    // Writes the banner to the standard error output.
    void Initialize(const Settings& settings, Finding finding) noexcept;

    // Null when the C heap is exhausted. Blocks leave the quarantine only here.
    void* Allocate(std::size_t size, const Traceback& traceback) noexcept;
    // A second release is a finding for as long as the block is in the quarantine.
    void Free(void* address, const Traceback& traceback) noexcept;
    // Only complains, and gives null: the allocator moves blocks itself.
    static void* Realloc() noexcept;

    static std::size_t Block_Size(void* address) noexcept { return Block::of(address).User_Size; }
    std::size_t Bytes_In_Use() noexcept;

    // One finding for all blocks in the quarantine that were written to. A summary goes to the standard error output when there
    // are any, or when `verbose`.
    void Check_Overwrite(bool verbose) noexcept;
    // To the standard error output.
    static void Print_Tracebacks(void* address) noexcept;

    // The live blocks are old from now on.
    void Mark() noexcept;
    // Writes those that are not old as a trace file, in the order of their allocation. 0, or the system's error code.
    int Dump(const char* path, std::string_view header) noexcept;

private:
    struct List {
        Block* first = nullptr;
        Block* last = nullptr;
        std::size_t bytes = 0; // the users'

        void append(Block& block) noexcept;
        void remove(Block& block) noexcept;
    };

    void progress(std::string_view mark) const noexcept;
    void shorten_quarantine() noexcept;
    void put_in_quarantine(Block& block) noexcept;

    Settings settings_;
    Finding finding_ = nullptr;

    std::mutex lock_; // guards what follows, and the records of all blocks
    List live_;
    List quarantine_;
    std::uint8_t current_fill_ = 0;
};

} // namespace mirelox
