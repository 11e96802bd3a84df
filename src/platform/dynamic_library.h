// Libraries that are loaded while the program runs. A library or function that is missing is null.
#pragma once

#include <string_view>

namespace platform {

enum class Resolve { NOW, WHEN_USED };

void* load_library(std::string_view name, Resolve references);
bool free_library(void* library);
void* library_function(void* library, std::string_view name);

} // namespace platform
