// Paths: the system writes them with "\", its settings also with "/".
#pragma once

#include <algorithm>
#include <string>
#include <string_view>

namespace platform {

// The form in which the operating system takes a path. Every place that opens, lists or changes a file calls this; nothing
// above it knows the difference.
inline std::string native_path(std::string_view path) {
    std::string native(path);
    std::ranges::replace(native, '\\', '/');
    return native;
}

} // namespace platform
