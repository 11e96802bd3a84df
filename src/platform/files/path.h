// Converts paths. The control system writes paths with "\"; its settings may also use "/".
#pragma once

#include <algorithm>
#include <string>
#include <string_view>

namespace platform {

// Returns the path in the form that the operating system uses. Every function that opens, lists or changes a file calls this
// one, so its callers need not know the difference.
//
// The result is empty if the path contains a NUL, and the operating system refuses an empty path. Otherwise it would only use
// the part before the NUL, which is the path of another file.
inline std::string native_path(std::string_view path) {
    if (path.find('\0') != std::string_view::npos) return {};
    std::string native(path);
    std::ranges::replace(native, '\\', '/');
    return native;
}

} // namespace platform
