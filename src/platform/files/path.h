// Converts paths. The control system writes paths with "\"; its settings may also use "/".
#pragma once

#include <algorithm>
#include <string>
#include <string_view>

namespace platform {

// Returns the path in the form that the operating system uses. Every function that opens, lists or changes a file calls this
// one, so its callers need not know the difference.
inline std::string native_path(std::string_view path) {
    std::string native(path);
    std::ranges::replace(native, '\\', '/');
    return native;
}

} // namespace platform
