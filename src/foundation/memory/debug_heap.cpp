#include "foundation/memory/debug_heap.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <new>
#include <utility>

#include "foundation/memory/debug_heap_reports.h"
#include "platform/terminal/plain_output.h"

namespace mirelox {

using platform::write_error;

namespace {

void read_switch(const char* variable, bool& setting) {
    if (const char* const value = std::getenv(variable)) setting = std::string_view(value) == "1";
}

template <class Number>
void read_number(const char* variable, Number& setting) {
    using Limits = std::numeric_limits<std::int32_t>;
    if (const char* const value = std::getenv(variable)) {
        setting = static_cast<Number>(std::clamp<long>(std::strtol(value, nullptr, 10), Limits::min(), Limits::max()));
    }
}

} // namespace

Settings Settings::from_environment() noexcept {
    Settings settings;
    read_switch("KRNMX_NOFILL", settings.no_fill);
    read_switch("KRNMX_PRINT", settings.print);
    read_number("KRNMX_MAXMEM", settings.quarantine_mb);
    read_number("KRNMX_OVWCONST", settings.fill_constant);
    read_switch("KRNMX_OVWDYNAMIC", settings.dynamic_fill);
    return settings;
}

void Heap::List::append(Block& block) noexcept {
    block.previous = last;
    block.next = nullptr;
    (last ? last->next : first) = &block;
    last = &block;
    bytes += block.User_Size;
}

void Heap::List::remove(Block& block) noexcept {
    (block.previous ? block.previous->next : first) = block.next;
    (block.next ? block.next->previous : last) = block.previous;
    bytes -= block.User_Size;
}

Heap::~Heap() {
    for (const List& list : {live_, quarantine_}) {
        for (Block* block = list.first; block;) std::free(std::exchange(block, block->next));
    }
}

void Heap::Initialize(const Settings& settings, Finding finding) noexcept {
    settings_ = settings;
    finding_ = finding;
    current_fill_ = settings.fill_constant;
    TextOf<1000> banner;
    add_banner(banner, settings);
    write_error(banner);
}

void Heap::progress(std::string_view mark) const noexcept {
    if (settings_.print) write_error(mark);
}

void* Heap::Allocate(std::size_t size, const Traceback& traceback) noexcept {
    if (settings_.print) write_error(TextOf<30>() << "<a_(" << size << ")");
    void* const memory = size <= PTRDIFF_MAX - sizeof(Block) ? std::malloc(sizeof(Block) + size) : nullptr;
    if (!memory) {
        write_error("Error: malloc failed (NULL)\n");
        Check_Overwrite(true);
        return nullptr;
    }
    Block& block = *new (memory) Block{.User_Size = size, .Alloc_Frames = traceback};
    {
        const std::scoped_lock guard(lock_);
        live_.append(block);
        shorten_quarantine();
    }
    progress("_a>");
    return block.user_area();
}

void Heap::shorten_quarantine() noexcept {
    if (settings_.quarantine_mb <= 0) return;
    while (quarantine_.bytes > static_cast<std::size_t>(settings_.quarantine_mb) << 20) {
        Block* const oldest = quarantine_.first;
        quarantine_.remove(*oldest);
        std::free(oldest);
        progress("o");
    }
}

void Heap::Free(void* address, const Traceback& traceback) noexcept {
    progress("<f_");
    Block& block = Block::of(address);
    std::unique_lock guard(lock_); // if two threads release the same block, the second one sees the mark
    if (block.Freed_Mark) {
        TextOf<20'000> report;
        add_second_release(report, block, traceback);
        guard.unlock();
        finding_(report.c_str());
    } else {
        block.Free_Frames = traceback;
        put_in_quarantine(block);
    }
    progress("_f>");
}

void Heap::put_in_quarantine(Block& block) noexcept {
    if (!settings_.no_fill) {
        block.Fill_Start = current_fill_;
        std::generate_n(block.user_area(), block.User_Size,
                        [&] { return std::exchange(current_fill_, settings_.fill_after(current_fill_)); });
        progress("X");
    }
    block.Freed_Mark = true;
    live_.remove(block);
    quarantine_.append(block);
}

void* Heap::Realloc() noexcept {
    TextOf<1000> complaint;
    add_realloc_complaint(complaint);
    write_error(complaint);
    return nullptr;
}

std::size_t Heap::Bytes_In_Use() noexcept {
    const std::scoped_lock guard(lock_);
    return live_.bytes;
}

void Heap::Check_Overwrite(bool verbose) noexcept {
    if (!finding_) return;
    if (settings_.no_fill) {
        if (verbose) write_error("\nkrnmp_checkOverWrite no-op (KRNMX_NOFILL == 1)\n");
        return;
    }
    TextOf<200'000> report;
    std::size_t bad_blocks = 0;
    {
        const std::scoped_lock guard(lock_);
        if (verbose) write_error("\nkrnmp_checkOverWrite begin\n");
        for (Block* block = quarantine_.first; block; block = block->next) {
            if (add_overwritten_bytes(report, *block, settings_)) ++bad_blocks;
        }
        if (bad_blocks > 0 || verbose) {
            TextOf<1000> summary;
            add_summary(summary, bad_blocks, quarantine_.bytes, verbose);
            write_error(summary);
        }
    }
    if (bad_blocks > 0) finding_(report.c_str());
}

void Heap::Print_Tracebacks(void* address) noexcept {
    TextOf<2000> text;
    add_tracebacks(text, Block::of(address));
    write_error(text);
}

void Heap::Mark() noexcept {
    const std::scoped_lock guard(lock_);
    for (Block* block = live_.first; block; block = block->next) block->New_Mark = false;
}

int Heap::Dump(const char* path, std::string_view header) noexcept {
    platform::PlainFile file;
    if (const int error = nralloctrace::begin_file(file, path, header)) return error;
    const std::scoped_lock guard(lock_);
    for (Block* block = live_.first; block; block = block->next) {
        if (block->New_Mark)
            nralloctrace::put_allocation(file, block->user_area(), block->User_Size, block->Alloc_Frames.frames());
    }
    file.close();
    return 0;
}

} // namespace mirelox
