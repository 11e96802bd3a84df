// Loads shared libraries while the program runs. The results are null when the library or the function does not exist.
#pragma once

#include <string_view>

namespace platform {

enum class Resolve { NOW, WHEN_USED };

void* load_library(std::string_view name, Resolve references);
bool free_library(void* library);
void* library_function(void* library, std::string_view name);

} // namespace platform
