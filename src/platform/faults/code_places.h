// Places in the program's code, as reports name them and as `addr2line` and the link map find them.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

namespace platform {

// Where the executable lies in memory, and where it was linked to lie: 0 for a position-independent one.
struct ImageBase {
    std::uintptr_t preferred = 0;
    std::uintptr_t loaded = 0;
};
ImageBase executable_base() noexcept;

// The address under which the executable's link map knows a place in it. Addresses outside the executable stay as they are.
std::uintptr_t link_address(std::uintptr_t address) noexcept;

// The form of an address in all reports: " 0x004012AB", a blank and at least eight digits. Like the two above it is safe where
// nothing may allocate, signal handlers included.
class AddressImage {
public:
    explicit AddressImage(std::uintptr_t address) noexcept;
    operator std::string_view() const noexcept { return {text_.data(), length_}; }

private:
    std::array<char, 19> text_{};
    std::size_t length_ = 0;
};

// "0x004012AB routine at file.cpp:12", as far as the executable's debugging information knows it; an inlined call is a line of
// its own. `address` is one of the running process; every line ends with LF.
std::string code_place(std::uintptr_t address);

} // namespace platform
