#include "base/readable_name.h"

#include <cstdlib>
#include <memory>
#include <string_view>

#include <cxxabi.h>

std::string readable_name(const char* mangled) {
    int status = 0;
    const std::unique_ptr<char, decltype(&std::free)> name(abi::__cxa_demangle(mangled, nullptr, nullptr, &status), &std::free);
    return name ? name.get() : mangled;
}

std::string expanded_name(const std::type_info& type) {
    constexpr std::string_view nameless = "(anonymous namespace)::";
    std::string source = readable_name(type.name());
    for (std::size_t place; (place = source.find(nameless)) != std::string::npos;) source.erase(place, nameless.size());
    std::string name;
    for (const char character : source) {
        if (character == ':' && name.ends_with(':'))
            name.back() = '.';
        else
            name += character >= 'a' && character <= 'z' ? static_cast<char>(character - 'a' + 'A') : character;
    }
    return name;
}
