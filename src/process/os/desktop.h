// The desktop of the process. On this platform there is only one.
#pragma once

#include <string>
#include <string_view>

#include "platform/absent.h"

namespace windesktop {

inline constexpr std::string_view Default_Desktop_Name = platform::absent::desktop_name;
inline constexpr std::string_view Own_Desktop_Name = "Korvane_DESKTOP1";

inline std::string Get_Desktop_Name() { return std::string(Default_Desktop_Name); }
// Returns an error code of the operating system.
constexpr int Switch_To_Desktop(std::string_view /*name*/) { return platform::absent::other_desktop; }
constexpr bool Create_Desktop(std::string_view /*name*/) { return false; }

} // namespace windesktop
