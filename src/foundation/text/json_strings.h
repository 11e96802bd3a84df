// Texts as JSON string values.
#pragma once

#include <string>
#include <string_view>

namespace strescape {

// The text in double quotes, with a backslash before quotes and backslashes. Control characters below 20 (hexadecimal) are left
// out: what reads these values shows them on one line. Invalid UTF-8 fails as decoding does.
std::string Escape_UTF8(std::string_view text);

} // namespace strescape
