// Files by which other programs of the system are told what to do.
#pragma once

#include <string>
#include <string_view>

namespace platform {

// Writes it aside first, so that nobody ever reads half of it. 0 or the system's error code; an earlier file then stays.
int write_system_file(const std::string& path, std::string_view text);

} // namespace platform
