// The fill-gradient kinds, and their split into a direction and a reverse flag.
//
// Byte arrays have no unit of their own: a stream's `Write` puts their bare bytes, `root_stream::read_all` gets them.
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

// A range error when there is no such kind.
TGRADIENT To_Gradient(std::int32_t direction, bool reverse);

// NOGRADIENT is direction 4, not reversed.
Gradient From_Gradient(TGRADIENT kind);

} // namespace types
