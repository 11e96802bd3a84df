// Shuts down or restarts the computer, and deletes files at its next start.
#pragma once

#include <chrono>
#include <string>
#include <string_view>

namespace platform {

enum class AfterShutdown : std::uint8_t { power_off, restart };
// Calls the program `shutdown`, which informs all users who are logged in. Returns False when this fails.
bool shut_down(std::chrono::minutes delay, std::string_view message, AfterShutdown what);

// Registers a file or an empty directory, which is deleted at the next start of the computer. For a symbolic link, the link
// itself is deleted. Returns 0 or the system's error code: EINVAL for a path that cannot be written in a tmpfiles.d rule. Tests
// pass a directory of their own.
int delete_at_restart(std::string_view path, const std::string& rules = "/etc/tmpfiles.d");

} // namespace platform
