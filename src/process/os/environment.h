// The environment variables of the process. Names and values are UTF-8.
//
// Any thread can read a variable at any time. Set variables only at the start, before there are other threads: libraries and
// the programs that this process starts read the environment without the lock of this unit.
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
