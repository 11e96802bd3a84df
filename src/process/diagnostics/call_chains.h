// Call chains: where a lock, an event or a mutex was created.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <string>

namespace tbutils {

// Code addresses, innermost first, each inside its call instruction; 0 is an empty entry.
using TCALLCHAIN = std::array<std::uintptr_t, 20>;

// The calls that lead here: the first entry lies in this function, the second in its caller, without the innermost `skip` of
// them.
TCALLCHAIN Call_Chain(std::size_t skip = 0);

// "0x00000000004012AB 0x0000000000401480": the entries that are not empty.
std::string Image(const TCALLCHAIN& chain);

} // namespace tbutils
