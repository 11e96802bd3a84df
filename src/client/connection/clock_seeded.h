// Numbers that distinguish one run of the process from another. They can be guessed, so do not use them as secrets.
#pragma once

#include <cstdint>
#include <random>

#include "platform/clock.h"

namespace client {

inline std::uint32_t clock_seeded_number() {
    return static_cast<std::uint32_t>(std::mt19937(static_cast<std::uint32_t>(platform::steady_clock()))());
}

} // namespace client
