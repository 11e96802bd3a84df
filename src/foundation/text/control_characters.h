// The control characters of composed texts, written files and paths.
#pragma once

#include <string_view>

namespace norda_ctrlfile_arch {

inline constexpr std::string_view Tab = "\t";
inline constexpr std::string_view New_Line = "\n"; // inside composed texts
inline constexpr std::string_view CRLF = "\r\n";   // ends the lines of written files and reports

// As the system's texts write paths; the operating system's form is made where a file is opened.
inline constexpr std::string_view Path_Separator = "\\";

} // namespace norda_ctrlfile_arch
