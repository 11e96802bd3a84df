// Converts texts to JSON strings.
#pragma once

#include <string>
#include <string_view>

namespace strescape {

// Returns the text in double quotes, with a backslash before each quote and each backslash. Control characters below 0x20 are
// left out, because the readers show these values on a single line. Throws INVALID_UTFENCODING for invalid UTF-8.
std::string Escape_UTF8(std::string_view text);

} // namespace strescape
