#include "platform/faults/code_places.h"

#include <algorithm>
#include <charconv>

#include <backtrace-supported.h>
#include <backtrace.h>
#include <elf.h>
#include <link.h>

#include "base/readable_name.h"

// The linker defines these symbols: the start and the end of the executable's image. The ELF header is at the start, and the
// program headers follow it, so the start is not declared as a single object of the header's size.
extern "C" const char __ehdr_start[];
extern "C" const char _end;

namespace platform {

namespace {

std::uintptr_t preferred_base() noexcept {
    const auto* header = reinterpret_cast<const ElfW(Ehdr)*>(__ehdr_start);
    const auto* segment = reinterpret_cast<const ElfW(Phdr)*>(__ehdr_start + header->e_phoff);
    const auto* end = segment + header->e_phnum;
    const auto* first = std::find_if(segment, end, [](const ElfW(Phdr) & candidate) { return candidate.p_type == PT_LOAD; });
    return first == end ? 0 : first->p_vaddr;
}

// Only C++ names are demangled, because the name of a C function could be mistaken for a mangled type.
std::string readable_routine(const char* routine) {
    if (!routine) return "??";
    return std::string_view(routine).starts_with("_Z") ? readable_name(routine) : routine;
}

struct Place {
    std::string address;
    std::string lines;
};

int add_line(void* argument, std::uintptr_t, const char* file, int line, const char* routine) {
    if (!file && !routine) return 0;
    auto& place = *static_cast<Place*>(argument);
    place.lines += place.address + " " + readable_routine(routine);
    if (file) place.lines += std::string(" at ") + file + ":" + std::to_string(line);
    place.lines += "\n";
    return 0;
}

void add_symbol(void* argument, std::uintptr_t address, const char* symbol, std::uintptr_t, std::uintptr_t) {
    add_line(argument, address, nullptr, 0, symbol);
}

// Errors are ignored: if the debugging information cannot be read, the place has no name.
void ignore_error(void*, const char*, int) {}

} // namespace

ImageBase executable_base() noexcept { return {preferred_base(), reinterpret_cast<std::uintptr_t>(__ehdr_start)}; }

std::uintptr_t link_address(std::uintptr_t address) noexcept {
    const ImageBase base = executable_base();
    if (address < base.loaded || address >= reinterpret_cast<std::uintptr_t>(&_end)) return address;
    return address - base.loaded + base.preferred;
}

AddressImage::AddressImage(std::uintptr_t address) noexcept {
    char digits[16];
    char* const end = std::to_chars(digits, digits + sizeof digits, address, 16).ptr;
    char* place = std::ranges::copy(std::string_view(" 0x"), text_.data()).out;
    place = std::fill_n(place, std::max(std::ptrdiff_t{0}, 8 - (end - digits)), '0');
    place = std::transform(digits, end, place,
                           [](char digit) { return digit >= 'a' ? static_cast<char>(digit - 'a' + 'A') : digit; });
    length_ = static_cast<std::size_t>(place - text_.data());
}

std::string code_place(std::uintptr_t address) {
    static backtrace_state* const state = backtrace_create_state(nullptr, BACKTRACE_SUPPORTS_THREADS, &ignore_error, nullptr);
    Place place{std::string(AddressImage(link_address(address))).substr(1), {}};
    if (state) {
        backtrace_pcinfo(state, address, &add_line, &ignore_error, &place);
        if (place.lines.empty()) backtrace_syminfo(state, address, &add_symbol, &ignore_error, &place);
    }
    return place.lines.empty() ? place.address + "\n" : place.lines;
}

} // namespace platform
