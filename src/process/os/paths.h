// Functions for the texts of paths. Both "\" and "/" are separators. A separator that is added is always "\".
#pragma once

#include <string>
#include <string_view>
#include <system_error>

namespace filenameutils {

// Removes one separator at the end.
std::string Without_Trailing_Backslash(std::string_view path);
// Adds a separator at the end if it is missing, unless the path is empty.
std::string With_Trailing_Backslash(std::string_view path);

// Returns the path up to and including its last separator; a separator at the end of the path is ignored. The result is empty
// if there is no other separator.
std::string Directory_Of(std::string_view path);
// Returns the part after the last separator.
std::string Simple_Name(std::string_view path);

// `extension` includes its ".". If the path has no extension, the new one is added. `Change_Extension` and `Extension_Of`
// search for the last "." in the whole path, so they can also find one in the name of a directory.
std::string Change_Extension(std::string_view path, std::string_view extension);
std::string Extension_Of(std::string_view path, bool without_dot);
// Only a "." after the last separator begins an extension here.
std::string Without_Extension(std::string_view path);

std::string To_Slashes(std::string_view path);
std::string To_Backslashes(std::string_view path);

// Returns true if a part of the path is "..".
bool leads_upwards(std::string_view path);

// Returns a name that a user has chosen as the name of a file or as a part of one: separators become "_".
std::string As_File_Name(std::string_view name);

// Joins the directory and the simple name to a path.
std::string Join(std::string_view directory, std::string_view name);

// Creates all missing directories of the path. Returns false if one of them cannot be created.
bool Create_Path(std::string_view path);
bool Create_Path(std::string_view path, std::error_code& reason);

} // namespace filenameutils
