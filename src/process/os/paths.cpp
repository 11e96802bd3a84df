#include "process/os/paths.h"

#include <algorithm>
#include <filesystem>

#include "platform/files/path.h"

namespace filenameutils {

namespace {

constexpr std::string_view separators = "\\/";

bool ends_with_separator(std::string_view path) {
    return !path.empty() && separators.find(path.back()) != std::string_view::npos;
}

std::string_view without_trailing(std::string_view path) {
    if (ends_with_separator(path)) path.remove_suffix(1);
    return path;
}

} // namespace

std::string Without_Trailing_Backslash(std::string_view path) { return std::string(without_trailing(path)); }

std::string With_Trailing_Backslash(std::string_view path) {
    return std::string(path) + (path.empty() || ends_with_separator(path) ? "" : "\\");
}

std::string Directory_Of(std::string_view path) {
    path = without_trailing(path);
    return std::string(path.substr(0, path.find_last_of(separators) + 1));
}

std::string Simple_Name(std::string_view path) { return std::string(path.substr(path.find_last_of(separators) + 1)); }

std::string Change_Extension(std::string_view path, std::string_view extension) {
    path = without_trailing(path);
    return std::string(path.substr(0, path.rfind('.'))).append(extension);
}

std::string Extension_Of(std::string_view path, bool without_dot) {
    path = without_trailing(path);
    const auto dot = path.rfind('.');
    return dot == std::string_view::npos ? std::string() : std::string(path.substr(dot + (without_dot ? 1 : 0)));
}

std::string Without_Extension(std::string_view path) {
    const auto dot = path.rfind('.');
    const auto separator = path.find_last_of(separators);
    const bool has_extension = dot != std::string_view::npos && (separator == std::string_view::npos || dot > separator);
    return std::string(has_extension ? path.substr(0, dot) : path);
}

std::string To_Slashes(std::string_view path) {
    std::string result(path);
    std::ranges::replace(result, '\\', '/');
    return result;
}

std::string To_Backslashes(std::string_view path) {
    std::string result(path);
    std::ranges::replace(result, '/', '\\');
    return result;
}

std::string As_File_Name(std::string_view name) {
    std::string result = To_Slashes(name);
    std::ranges::replace(result, '/', '_');
    return result;
}

bool leads_upwards(std::string_view path) { return ("/" + To_Slashes(path) + "/").find("/../") != std::string::npos; }

std::string Join(std::string_view directory, std::string_view name) {
    return std::string(directory) + (ends_with_separator(directory) ? "" : "\\") + Simple_Name(name);
}

bool Create_Path(std::string_view path) {
    std::error_code reason;
    return Create_Path(path, reason);
}

bool Create_Path(std::string_view path, std::error_code& reason) {
    reason.clear();
    if (!path.empty()) std::filesystem::create_directories(platform::native_path(without_trailing(path)), reason);
    return !reason;
}

} // namespace filenameutils
