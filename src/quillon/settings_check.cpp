#include "quillon/settings_check.h"

#include <cstdint>
#include <string>
#include <variant>

#include "platform/settings/settings_store.h"
#include "process/settings/settings.h"
#include "values/lines.h"

namespace start_list {

namespace {

void warn(const std::string& text) {
    cono::Put_Line("Settings file " + platform::settings().file() + ": " + text + ".", cono::Line_Kind::W);
}

// Returns null if there is no value, or if it has another type. Other code reads such a value as 0 or as an empty text.
template <class Type>
const Type* checked_value(const platform::SettingsKey& key, const char* name, const char* type) {
    const platform::Setting* const setting = key.find_value(name);
    if (!setting || std::holds_alternative<std::monostate>(setting->data)) return nullptr; // the store reports it
    const Type* const value = std::get_if<Type>(&setting->data);
    if (!value) warn(std::string(name) + " must be " + type);
    return value;
}

void check_values(const platform::SettingsKey& key) {
    for (const char* name :
         {"InstallDir", "ApplDir", "Log_Dir", "Debug_Dir", "Perf_Dir", "IPAddr1", "IPAddr2", "IPMask", "PreferredNetAddr"}) {
        checked_value<std::string>(key, name, "a text in quotes");
    }
    constexpr const char* number = "a number without quotes";
    for (const char* name : {"Max_Log_Size", "Console", "PreferredNetNr"}) checked_value<std::uint32_t>(key, name, number);
    const auto* const scramble_key = checked_value<std::uint32_t>(key, "ScrambleKey", number);
    if (scramble_key && *scramble_key > 255) warn("ScrambleKey is above 255; only its lowest byte counts");
}

} // namespace

void warn_of_bad_settings() {
    const auto put = [](const std::string& warning) { cono::Put_Line(warning, cono::Line_Kind::W); };
    for (const std::string& warning : platform::settings().warnings()) put(warning);
    platform::settings().on_loss(put);
    const auto root = platform::settings().read();
    if (const platform::SettingsKey* const key = root ? root->find(registrykey::Base_Key()) : nullptr) check_values(*key);
}

} // namespace start_list
