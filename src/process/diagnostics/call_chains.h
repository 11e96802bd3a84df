// Call chains. They show where in the code a lock, an event or a mutex was created.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <string>

namespace tbutils {

// Code addresses, innermost call first. Each address is inside its call instruction. 0 is an empty entry.
using TCALLCHAIN = std::array<std::uintptr_t, 20>;

// Returns the current call chain without its innermost `skip` entries. The first entry is in this function, the second one in
// its caller.
TCALLCHAIN Call_Chain(std::size_t skip = 0);

// The entries that are not empty: "0x00000000004012AB 0x0000000000401480".
std::string Image(const TCALLCHAIN& chain);

} // namespace tbutils
