// Parts of path names. "\" and "/" both separate; what is added is "\".
#pragma once

#include <string>
#include <string_view>
#include <system_error>

namespace filenameutils {

// Without one separator at the end.
std::string Without_Trailing_Backslash(std::string_view path);
// With one at the end, unless the path is empty.
std::string With_Trailing_Backslash(std::string_view path);

// Up to the last separator, which stays; a separator at the end does not count. Empty when there is none.
std::string Directory_Of(std::string_view path);
// Behind the last separator.
std::string Simple_Name(std::string_view path);

// The extension brings its own "."; without one in the path it is added. These two also find a "." before a separator.
std::string Change_Extension(std::string_view path, std::string_view extension);
std::string Extension_Of(std::string_view path, bool without_dot);
// Only a "." behind the last separator counts.
std::string Without_Extension(std::string_view path);

std::string To_Slashes(std::string_view path);
std::string To_Backslashes(std::string_view path);

// Whether a part of the path is "..".
bool leads_upwards(std::string_view path);

// The directory and the simple name.
std::string Join(std::string_view directory, std::string_view name);

// Creates every missing directory of the path; False when one cannot be created.
bool Create_Path(std::string_view path);
bool Create_Path(std::string_view path, std::error_code& reason);

} // namespace filenameutils
