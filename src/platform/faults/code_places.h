// Names and addresses of places in the program's code, in the form that reports show and that `addr2line` and the link map use.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

namespace platform {

// The address at which the executable is loaded, and the address for which it was linked. The second one is 0 for a
// position-independent executable.
struct ImageBase {
    std::uintptr_t preferred = 0;
    std::uintptr_t loaded = 0;
};
ImageBase executable_base() noexcept;

// Converts an address of the running process to the address in the executable's link map. Returns addresses outside the
// executable unchanged.
std::uintptr_t link_address(std::uintptr_t address) noexcept;

// An address in the form that all reports use: a blank and at least eight digits, as in " 0x004012AB". This class and the two
// functions above allocate no memory, so signal handlers may use them.
class AddressImage {
public:
    explicit AddressImage(std::uintptr_t address) noexcept;
    operator std::string_view() const noexcept { return {text_.data(), length_}; }

private:
    std::array<char, 19> text_{};
    std::size_t length_ = 0;
};

// Returns "0x004012AB routine at file.cpp:12", as far as the executable's debugging information has these details. `address` is
// an address of the running process. Each inlined call has a line of its own. Every line ends with LF.
std::string code_place(std::uintptr_t address);

} // namespace platform
