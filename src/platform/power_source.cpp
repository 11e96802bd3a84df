#include "platform/power_source.h"

#include <filesystem>
#include <fstream>

namespace platform {

namespace {

std::string first_word(const std::filesystem::path& file) {
    std::string word;
    std::ifstream(file) >> word;
    return word;
}

} // namespace

PowerSource power_source(const std::string& supplies) {
    PowerSource source = PowerSource::unknown;
    std::error_code error;
    for (std::filesystem::directory_iterator supply(supplies, error), end; !error && supply != end; supply.increment(error)) {
        if (first_word(supply->path() / "type") != "Mains") continue;
        if (first_word(supply->path() / "online") == "1") return PowerSource::mains;
        source = PowerSource::battery;
    }
    return source;
}

} // namespace platform
