#include "process/os/environment.h"

#include <cstdlib>
#include <mutex>

#include "base/errors.h"
#include "foundation/text/letters/utf8.h"

namespace os_services_env {

namespace {

constexpr std::size_t units_limit = 4096;

// This lock is necessary because the C library can move the environment in memory when a variable is added.
std::mutex lock;

std::string read(const std::string& name) {
    const std::scoped_lock guard(lock);
    const char* value = std::getenv(name.c_str());
    return value ? value : "";
}

} // namespace

std::string Get(std::string_view name) {
    krvu::sfutf8::UTF16_Length(name); // throws if the name is not valid UTF-8
    std::string value = read(std::string(name));
    if (krvu::sfutf8::UTF16_Length(value) >= units_limit) {
        throw errors::RANGE_ERROR("the environment variable " + std::string(name) + " is too long");
    }
    return value;
}

void Set(std::string_view name, std::string_view value) {
    krvu::sfutf8::UTF16_Length(name);
    krvu::sfutf8::UTF16_Length(value);
    const std::scoped_lock guard(lock);
    ::setenv(std::string(name).c_str(), std::string(value).c_str(), 1);
}

} // namespace os_services_env
