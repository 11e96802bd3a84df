#include "process/settings/expand_environment.h"

#include <exception>

#include "process/os/environment.h"
#include "process/os/files_and_process.h"
#include "values/lines.h"

namespace argset {

namespace {

std::string value_of(const std::string& name) {
    std::string value;
    try {
        value = os_services_env::Get(name);
    } catch (const std::exception&) {
        // If the value is too long or invalid text, the variable counts as missing.
    }
    if (value.empty()) {
        cono::Put_Line("INSTALLATION ERROR: Can't expand environment variable \"" + name + "\"", cono::Line_Kind::E);
    }
    return value;
}

} // namespace

std::string Expand_Environment(std::string_view text) { return os_services::expand_references(text, value_of); }

} // namespace argset
