// What the computer runs on.
#pragma once

#include <cstdint>
#include <string>

namespace platform {

// In the numbering of the system.
enum class PowerSource : std::uint8_t { battery, mains, unknown };

// Unknown where the system knows no mains supply. Tests name a directory of their own.
PowerSource power_source(const std::string& supplies = "/sys/class/power_supply");

} // namespace platform
