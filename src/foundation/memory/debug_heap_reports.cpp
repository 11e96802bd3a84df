#include "foundation/memory/debug_heap_reports.h"

#include <charconv>

#include "platform/faults/code_places.h"

namespace mirelox {

namespace {

constexpr std::string_view hashes = "########################################\n";
constexpr std::string_view alarm = "!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!";

} // namespace

Text& Text::operator<<(std::string_view text) noexcept {
    length_ += text.copy(room_.data() + length_, room_.size() - 1 - length_);
    room_[length_] = '\0';
    return *this;
}

Text& Text::operator<<(const void* address) noexcept {
    return *this << std::string_view(platform::AddressImage(reinterpret_cast<std::uintptr_t>(address))).substr(1);
}

Text& Text::operator<<(const Traceback& traceback) noexcept {
    for (const std::uintptr_t frame : traceback.frames()) *this << "   " << platform::AddressImage(frame) << "\n";
    return *this;
}

Text& Text::add_number(std::int64_t number) noexcept {
    std::array<char, 20> digits;
    return *this << std::string_view(digits.data(), std::to_chars(digits.begin(), digits.end(), number).ptr);
}

void add_banner(Text& text, const Settings& settings) noexcept {
    text << hashes << "##\n## KORVANE Mirelox is running.\n##\n##\n## settings:\n##\n"
         << "##   KRNMX_WATCH      = 1\n"
         << "##   KRNMX_NOFILL     = " << settings.no_fill << "\n"
         << "##   KRNMX_PRINT      = " << settings.print << "\n"
         << "##   KRNMX_MAXMEM     = " << settings.quarantine_mb << " MB\n"
         << "##   KRNMX_OVWCONST   = " << settings.fill_constant << "\n"
         << "##   KRNMX_OVWDYNAMIC = " << settings.dynamic_fill << "\n"
         << "##\n"
         << hashes;
}

void add_tracebacks(Text& text, const Block& block) noexcept {
    text << "\n  Traceback alloc:\n" << block.Alloc_Frames;
    if (block.Freed_Mark) text << "\n  Traceback free:\n" << block.Free_Frames;
}

void add_second_release(Text& text, const Block& block, const Traceback& second) noexcept {
    text << alarm << "!\nTrying to free already freed memory at " << &block << " !!!\n\n"
         << "\n  Traceback alloc:\n"
         << block.Alloc_Frames << "\n  Traceback first free:\n"
         << block.Free_Frames << "\n  Traceback second free:\n"
         << second;
}

bool add_overwritten_bytes(Text& text, Block& block, const Settings& settings) noexcept {
    const std::uint8_t* const bytes = block.user_area();
    std::size_t overwritten = 0;
    std::uint8_t expected = block.Fill_Start;
    for (std::size_t offset = 0; offset < block.User_Size; ++offset, expected = settings.fill_after(expected)) {
        if (bytes[offset] == expected) continue;
        if (overwritten++ == 0) text << "\n" << alarm << "\n!! Overwritten block\n";
        text << "  " << bytes << " offset " << offset << " overwritten value " << bytes[offset] << "\n";
    }
    if (overwritten == 0) return false;
    text << "\n  Memory write after FREE at " << bytes << ". Total " << overwritten << " bytes overwritten.\n"
         << "\n  Blocksize: " << block.User_Size << "\n";
    add_tracebacks(text, block);
    text << "!!\n" << alarm << "\n";
    return true;
}

void add_summary(Text& text, std::size_t bad_blocks, std::size_t checked_bytes, bool verbose) noexcept {
    text << "\n\n-----------------------------\n-- Summary:\n";
    if (bad_blocks > 0) {
        text << "  Error: Memory overwritten after FREE in " << bad_blocks << " memory blocks.\n";
    } else {
        text << "  Ok: No memory overwritten after FREE.\n";
    }
    if (verbose) text << "  Total freed memory checked = " << checked_bytes << "\n";
    text << "--\n-----------------------------\nkrnmp_checkOverWrite end.\n";
}

void add_realloc_complaint(Text& text) noexcept {
    for (int line = 0; line < 7; ++line) text << alarm << "  REALLOC!!!!!\n";
}

} // namespace mirelox
