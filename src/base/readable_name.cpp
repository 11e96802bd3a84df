#include "base/readable_name.h"

#include <cstdlib>
#include <memory>

#include <cxxabi.h>

std::string readable_name(const char* mangled) {
    int status = 0;
    const std::unique_ptr<char, decltype(&std::free)> name(abi::__cxa_demangle(mangled, nullptr, nullptr, &status), &std::free);
    return name ? name.get() : mangled;
}

std::string expanded_name(const std::type_info& type) {
    std::string name;
    for (const char character : readable_name(type.name())) {
        if (character == ':' && name.ends_with(':'))
            name.back() = '.';
        else
            name += character >= 'a' && character <= 'z' ? static_cast<char>(character - 'a' + 'A') : character;
    }
    return name;
}
