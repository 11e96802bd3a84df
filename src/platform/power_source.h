// Tells whether the computer runs on battery or on mains power.
#pragma once

#include <cstdint>
#include <string>

namespace platform {

// The numbers are those that the control system uses.
enum class PowerSource : std::uint8_t { battery, mains, unknown };

// Returns `unknown` when the operating system does not know a mains supply. Tests pass a directory of their own.
PowerSource power_source(const std::string& supplies = "/sys/class/power_supply");

} // namespace platform
