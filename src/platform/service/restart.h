// The end of this computer's work, and what happens when it starts again.
#pragma once

#include <chrono>
#include <string>
#include <string_view>

namespace platform {

enum class AfterShutdown : std::uint8_t { power_off, restart };
// Through the program `shutdown`, which tells everybody who is logged in. False when it refuses.
bool shut_down(std::chrono::minutes delay, std::string_view message, AfterShutdown what);

// Has a file, or an empty directory, deleted at the next start of the computer; a symbolic link itself. 0, or the system's
// error code: EINVAL for a path that the rules cannot name. Tests name a directory of their own.
int delete_at_restart(std::string_view path, const std::string& rules = "/etc/tmpfiles.d");

} // namespace platform
