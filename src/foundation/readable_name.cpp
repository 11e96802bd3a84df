#include "foundation/readable_name.h"

#include <cstdlib>
#include <memory>

#include <cxxabi.h>

std::string readable_name(const char* mangled) {
    int status = 0;
    const std::unique_ptr<char, decltype(&std::free)> name(abi::__cxa_demangle(mangled, nullptr, nullptr, &status), &std::free);
    return name ? name.get() : mangled;
}
