// The environment variables of the process. Names and values are UTF-8.
//
// Any thread can use these functions at any time. But they are not protected against libraries that change the environment
// directly.
#pragma once

#include <string>
#include <string_view>

namespace os_services_env {

// Returns an empty text if the variable does not exist. Throws a range error if the value has 4,096 or more UTF-16 units, and
// INVALID_UTFENCODING if the name or the value is not valid UTF-8.
std::string Get(std::string_view name);

// Programs that this process starts later also get the new value. If the operating system refuses the name, nothing is changed.
void Set(std::string_view name, std::string_view value);

} // namespace os_services_env
