// The kinds of fill gradients, and their conversion to a direction and a reverse flag.
//
// This namespace has no functions for byte arrays. To write and read their bytes, use `ROOT_STREAM::Write` and
// `root_stream::read_all`.
#pragma once

#include <cstdint>

#include "base/enumeration.h"

namespace types {

ENUMERATION(TGRADIENT, std::uint8_t, NOGRADIENT, GRADIENTFORWARDDIAGONAL, GRADIENTBACKWARDDIAGONAL, GRADIENTVERTICAL,
            GRADIENTHORIZONTAL, GRADIALCENTER, GRADIENTFORWARDDIAGONALREVERSE, GRADIENTBACKWARDDIAGONALREVERSE,
            GRADIENTVERTICALREVERSE, GRADIENTHORIZONTALREVERSE, GRADIALCENTERREVERSE)

struct Gradient {
    std::int32_t direction; // 0 forward diagonal, 1 backward diagonal, 2 vertical, 3 horizontal, 4 radial from the centre
    bool reverse;
    bool operator==(const Gradient&) const = default;
};

// Throws a range error when there is no such kind.
TGRADIENT To_Gradient(std::int32_t direction, bool reverse);

// The result for NOGRADIENT is direction 4, not reversed.
Gradient From_Gradient(TGRADIENT kind);

} // namespace types
