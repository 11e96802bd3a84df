// Writes configuration files that other programs of the operating system read.
#pragma once

#include <string>
#include <string_view>

namespace platform {

// Writes a temporary file first and then renames it, so that nobody reads an incomplete file. Returns 0 or the system's error
// code. After an error, an existing file is unchanged.
int write_system_file(const std::string& path, std::string_view text);

} // namespace platform
