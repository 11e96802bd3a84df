// The variables of the process's environment. Names and values are UTF-8.
//
// Any thread may use these at any time. A library that changes the environment on its own is not held back.
#pragma once

#include <string>
#include <string_view>

namespace os_services_env {

// Empty when there is no such variable. A range error for a value of 4,096 UTF-16 units or more, INVALID_UTFENCODING for a name
// or value that is no UTF-8.
std::string Get(std::string_view name);

// Also for the programs that this process starts afterwards. A name that the system refuses changes nothing.
void Set(std::string_view name, std::string_view value);

} // namespace os_services_env
