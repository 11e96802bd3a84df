#include "process/settings/settings.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <iterator>
#include <list>
#include <memory>
#include <mutex>

#include "foundation/text/numbers/image.h"
#include "platform/process_figures.h"
#include "platform/settings/settings_store.h"
#include "process/os/paths.h"
#include "process/settings/expand_environment.h"

namespace registrykey {

namespace {

using platform::SettingData;
using platform::SettingsKey;
using platform::SettingsText;

// --- paths

constexpr std::array<std::string_view, 4> roots = {"HKEY_LOCAL_MACHINE", "HKEY_CURRENT_USER", "HKEY_USERS",
                                                   "HKEY_CLASSES_ROOT"};

std::string_view key_path(std::string_view path) {
    if (path.ends_with('\\')) path.remove_suffix(1);
    const auto end = path.find('\\');
    if (end == std::string_view::npos || std::ranges::find(roots, path.substr(0, end)) == roots.end()) {
        throw INVLID_REGISTRY_PATH("no path of a setting: " + std::string(path));
    }
    return path;
}

struct ValuePath {
    std::string_view key;
    std::string_view name;
};

ValuePath value_path(std::string_view path) {
    path = key_path(path);
    const auto end = path.rfind('\\');
    if (end == path.find('\\')) throw INVLID_REGISTRY_PATH("no path of a value: " + std::string(path));
    return {path.substr(0, end), path.substr(end + 1)};
}

// --- values

enum class Outcome : std::uint8_t { FOUND, MISSING, OTHER_TYPE, FAILED };

template <class T>
struct Reading {
    Outcome outcome;
    T value{};
};

template <class T>
Reading<T> read(std::string_view path) {
    const ValuePath place = value_path(path);
    const std::shared_ptr<const SettingsKey> root = platform::settings().read();
    if (!root) return {Outcome::FAILED};
    const SettingsKey* key = root->find(place.key);
    const platform::Setting* setting = key ? key->find_value(place.name) : nullptr;
    if (!setting) return {Outcome::MISSING};
    const T* value = std::get_if<T>(&setting->data);
    return value ? Reading<T>{Outcome::FOUND, *value} : Reading<T>{Outcome::OTHER_TYPE};
}

std::int32_t write(std::string_view path, SettingData value) {
    const ValuePath place = value_path(path);
    return platform::settings().change([&](SettingsText& text) {
        return text.write(place.key, {std::string(place.name), std::move(value)});
    });
}

// Writes the default value, unless the value has been created since it was found missing.
std::int32_t add_default(std::string_view path, SettingData value) {
    const ValuePath place = value_path(path);
    return platform::settings().change([&](SettingsText& text) {
        const SettingsKey root = text.tree();
        const SettingsKey* key = root.find(place.key);
        if (key && key->find_value(place.name)) return 0;
        return text.write(place.key, {std::string(place.name), std::move(value)});
    });
}

void report_failure(std::string_view path, std::string_view value, std::int32_t code) {
    const auto report = Failure_Report_Hook.load();
    if (code == 0 || !report) return;
    report("SET " + std::string(path) + " := " + std::string(value) + " FAILED with error code = " + number::image(code));
}

// --- keys

// Returns null if the key does not exist.
std::shared_ptr<const SettingsKey> open_key(std::string_view path) {
    path = key_path(path);
    const std::shared_ptr<const SettingsKey> root = platform::settings().read();
    return {root, root ? root->find(path) : nullptr};
}

// Returns the element at an index, or null if there is none.
template <class Container>
auto element(const Container& container, std::int32_t index) {
    const bool inside = index >= 0 && static_cast<std::size_t>(index) < container.size();
    return inside ? &*std::next(container.begin(), index) : nullptr;
}

// --- this installation

constexpr std::string_view product_base = "HKEY_LOCAL_MACHINE\\Software\\Korvane\\";
constexpr std::string_view user_base = "HKEY_CURRENT_USER\\Software\\Korvane\\";
constexpr std::array<std::string_view, 3> versions = {"NordaV70", "NordaV55", "NordaV50"}; // newest first

std::string joined(std::string_view base, std::string_view name) { return std::string(base).append(name); }

struct Installation {
    std::string base_key = joined(product_base, versions[0]) + '\\';
    std::string per_user_key = joined(user_base, versions[0]) + '\\';
};

// This pointer is read without a lock, because the console reads settings while it holds its own lock. So the old object is not
// destroyed when a new one replaces it.
std::atomic<const Installation*> resolved = nullptr;
std::mutex resolving;

const Installation& keep(Installation installation) {
    static std::list<Installation>& all = *new std::list<Installation>;
    resolved = &all.emplace_back(std::move(installation));
    return *resolved;
}

// Returns the name of the installation whose directory contains this program, or an empty text. The name of an installation is
// its directory, with "/" as separator.
std::string own_installation() {
    const std::string installed = joined(product_base, "Norda\\Installed\\");
    const std::string program = platform::fold_case(filenameutils::To_Slashes(platform::own_path()));
    for (std::int32_t index = 0;; ++index) {
        std::string name = Enum_Key(installed, index);
        const std::string directory = platform::fold_case(filenameutils::With_Trailing_Backslash(name));
        if (name.empty() || program.starts_with(filenameutils::To_Slashes(directory))) return name;
    }
}

Installation find_installation() {
    if (const std::string name = own_installation(); !name.empty()) {
        const std::string base = Read_String(joined(product_base, "Norda\\Installed\\") + name + "\\Base", "");
        return {joined(product_base, base) + '\\', joined(user_base, base) + '\\'};
    }
    const auto newest = [](std::string_view base) {
        return std::ranges::find_if(versions, [&](std::string_view version) { return Key_Exists(joined(base, version)); });
    };
    // When a new version is used for the first time, it takes over the user's settings of the previous version.
    if (const auto version = newest(user_base); version != versions.begin() && version != versions.end()) {
        Copy_Key(joined(user_base, *version), joined(user_base, versions[0]));
    }
    Installation installation;
    if (const auto version = newest(product_base); version != versions.end()) {
        installation.base_key = joined(product_base, *version) + '\\';
    }
    return installation;
}

const Installation& installation() {
    if (const Installation* known = resolved) return *known;
    const std::scoped_lock guard(resolving);
    if (const Installation* known = resolved) return *known;
    return keep(find_installation());
}

std::string install_sub_directory(std::string_view name) { return Get_Install_Dir() + '\\' + std::string(name) + '\\'; }

} // namespace

std::string Read_String(std::string_view path, std::string_view default_value, bool write_default) {
    Reading<std::string> reading = read<std::string>(path);
    if (reading.outcome == Outcome::MISSING && (write_default || !default_value.empty())) {
        report_failure(path, default_value, add_default(path, std::string(default_value)));
    }
    return reading.value.empty() ? std::string(default_value) : std::move(reading.value);
}

std::uint32_t Read_DWORD(std::string_view path, std::uint32_t default_value, bool write_default) {
    const Reading<std::uint32_t> reading = read<std::uint32_t>(path);
    const bool missing = reading.outcome == Outcome::MISSING;
    if (missing && (write_default || default_value != 0)) add_default(path, default_value);
    return missing || reading.outcome == Outcome::FAILED ? default_value : reading.value;
}

bool Read_Boolean(std::string_view path, bool default_value, bool write_default) {
    return Read_DWORD(path, default_value ? 1 : 0, write_default) == 1;
}

std::optional<std::vector<std::uint8_t>> Read_Binary(std::string_view path) {
    auto reading = read<std::vector<std::uint8_t>>(path);
    if (reading.outcome != Outcome::FOUND) return {};
    return std::move(reading.value);
}

void Write_String(std::string_view path, std::string_view value) {
    report_failure(path, value, Write_String_Result(path, value));
}
std::int32_t Write_String_Result(std::string_view path, std::string_view value) { return write(path, std::string(value)); }
std::int32_t Write_DWORD(std::string_view path, std::uint32_t value) { return write(path, value); }
std::int32_t Write_Boolean(std::string_view path, bool value) { return Write_DWORD(path, value ? 1 : 0); }
std::int32_t Write_Binary(std::string_view path, const std::vector<std::uint8_t>& value) { return write(path, value); }

std::int32_t Delete_Value(std::string_view path) {
    const ValuePath place = value_path(path);
    return platform::settings().change([&](SettingsText& text) { return text.delete_value(place.key, place.name); });
}

bool Key_Exists(std::string_view path) { return open_key(path) != nullptr; }

EntryCounts Count_Entries(std::string_view path) {
    const auto key = open_key(path);
    if (!key) return {};
    return {static_cast<std::int32_t>(key->keys.size()), static_cast<std::int32_t>(key->values.size())};
}

std::string Enum_Key(std::string_view path, std::int32_t index) {
    const auto key = open_key(path);
    const auto* entry = key ? element(key->keys, index) : nullptr;
    return entry ? entry->second.name : std::string();
}

std::string Enum_Value(std::string_view path, std::int32_t index, bool want_type) {
    const auto key = open_key(path);
    const platform::Setting* value = key ? element(key->values, index) : nullptr;
    if (!value) return {};
    constexpr std::array<const char*, std::variant_size_v<SettingData>> types = {"", "S", "N", "B"};
    return want_type ? types[value->data.index()] : value->name;
}

std::int32_t Delete_Key(std::string_view path) {
    path = key_path(path);
    return platform::settings().change([&](SettingsText& text) { return text.delete_key(path, false); });
}

std::int32_t Delete_Tree(std::string_view path) {
    path = key_path(path);
    return platform::settings().change([&](SettingsText& text) { return text.delete_key(path, true); });
}

bool Copy_Key(std::string_view source, std::string_view target) {
    source = key_path(source);
    target = key_path(target);
    return platform::settings().change([&](SettingsText& text) { return text.copy_key(source, target); }) == 0;
}

std::string Base_Key() { return installation().base_key; }
std::string Per_User_Key() { return installation().per_user_key; }

void Select_Version(std::string_view version) {
    const std::scoped_lock guard(resolving);
    const Installation* known = resolved;
    Installation selected = known ? *known : Installation();
    selected.base_key = joined(product_base, version) + '\\';
    keep(std::move(selected));
}

void Reset_Base_Key() { resolved = nullptr; }

std::string Get_Install_Dir() {
    const std::string directory = Read_String(Base_Key() + "InstallDir", "");
    return filenameutils::Without_Trailing_Backslash(argset::Expand_Environment(directory));
}

std::string Get_Bin_Dir() { return install_sub_directory("bin"); }
std::string Get_Protdll_Dir() { return install_sub_directory("protdll"); }
std::string Get_Resdll_Dir() { return install_sub_directory("resdll"); }

std::string Get_Appl_Dir() {
    static std::mutex creating;
    static std::string& created = *new std::string;
    std::string directory = argset::Expand_Environment(Read_String(Base_Key() + "ApplDir", ""));
    const std::scoped_lock guard(creating);
    if (directory != created && filenameutils::Create_Path(directory)) created = directory;
    return directory;
}

std::string Get_Last_User_Logon_Name() { return Read_String(Per_User_Key() + "LastUserLogonName", ""); }
void Set_Last_User_Logon_Name(std::string_view name) { Write_String(Per_User_Key() + "LastUserLogonName", name); }
std::string Get_Last_User_Logon_Domain() { return Read_String(Per_User_Key() + "LastUserLogonDomain", ""); }
void Set_Last_User_Logon_Domain(std::string_view domain) { Write_String(Per_User_Key() + "LastUserLogonDomain", domain); }
std::string Get_Last_User_Auth_Method() { return Read_String(Per_User_Key() + "LastUserAuthMethod", ""); }
void Set_Last_User_Auth_Method(std::string_view method) { Write_String(Per_User_Key() + "LastUserAuthMethod", method); }

} // namespace registrykey
