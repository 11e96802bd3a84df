#include "platform/dynamic_library.h"

#include <string>

#include <dlfcn.h>

#include "platform/files/path.h"

namespace platform {

// An empty name and a null library are refused here, because `dlopen` and `dlsym` take them as the program itself.

void* load_library(std::string_view name, Resolve references) {
    const std::string path = native_path(name);
    if (path.empty()) return nullptr;
    return dlopen(path.c_str(), RTLD_LOCAL | (references == Resolve::NOW ? RTLD_NOW : RTLD_LAZY));
}

bool free_library(void* library) { return library && dlclose(library) == 0; }

void* library_function(void* library, std::string_view name) {
    return library ? dlsym(library, std::string(name).c_str()) : nullptr;
}

} // namespace platform
