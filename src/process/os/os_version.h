// The version of the operating system, as the processes of the system encode it. Their list contains no version of this
// platform, so the version is unknown and no platform flag is set.
#pragma once

#include <array>
#include <cstdint>

#include "base/enumeration.h"
#include "platform/absent.h"

namespace os_version {

ENUMERATION(OS_KIND, std::uint8_t, OS_UNKNOWN, OS_WIN95, OS_WIN98, OS_WINME, OS_WINNT40, OS_WIN2000, OS_WINXP, OS_WIN2003SRV,
            OS_WINVISTA, OS_WIN2008SRV, OS_WIN7, OS_WIN2008SRVR2, OS_WIN2012SRV, OS_WIN8, OS_WIN2012SRVR2, OS_WIN81,
            OS_WIN2016SRVR2, OS_WIN10)

ENUMERATION(PLATFORM, std::uint8_t, WIN95, WIN98, WINNT40, WIN2000, WINXP, WINVISTA, WIN7)

using TPLATFORM_FLAGS = std::array<bool, 7>; // one for each PLATFORM

constexpr OS_KIND Get_OS_Version() { return OS_KIND::OS_UNKNOWN; }
constexpr TPLATFORM_FLAGS Get_Platform_Flags() { return {}; }

constexpr bool Is_At_Least(unsigned major, unsigned minor) { return platform::absent::version_is_at_least(major, minor); }

// The result is true for the unknown version, because otherwise a warning about the operating system would be written at each
// connection to the kernel.
constexpr bool Is_Older_Than_8_1() { return !Is_At_Least(6, 3); }

} // namespace os_version
