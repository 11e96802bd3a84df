// The time zone of this computer.
#pragma once

#include <cstdint>

namespace platform {

struct TimeZone {
    std::int32_t offset;       // seconds east of UTC on 1 January of this year
    std::int32_t summer_shift; // seconds that summer time adds; 0 in a zone without it
};

// Reads the current setting at each call.
TimeZone time_zone();

} // namespace platform
