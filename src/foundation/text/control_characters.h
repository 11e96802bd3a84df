// Control characters and separators for messages, files and paths.
#pragma once

#include <string_view>

namespace norda_ctrlfile_arch {

inline constexpr std::string_view Tab = "\t";
inline constexpr std::string_view New_Line = "\n"; // inside messages
inline constexpr std::string_view CRLF = "\r\n";   // ends the lines of written files and reports

// The separator in the control system's paths. It is converted for the operating system when a file is opened.
inline constexpr std::string_view Path_Separator = "\\";

} // namespace norda_ctrlfile_arch
