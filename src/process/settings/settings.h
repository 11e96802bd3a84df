// The settings of the installation by path, and the directories that they name.
//
//     registrykey::Read_String(registrykey::Base_Key() + "Log_Dir", "")
//
// A path is a root, the names of the keys and, for values, the value's name, all separated by "\"; one "\" at the end does not
// count. The roots are HKEY_LOCAL_MACHINE, HKEY_CURRENT_USER, HKEY_USERS and HKEY_CLASSES_ROOT, in capitals. A path without a
// root, or with too few names, raises INVLID_REGISTRY_PATH; nothing else here raises.
//
// The settings live in one file (see `platform/settings/settings_store.h`), so the 32-bit and the 64-bit view of them are the
// same. Any thread may use all of this.
#pragma once

#include <atomic>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/errors.h"

namespace registrykey {

using INVLID_REGISTRY_PATH = errors::Named<"REGISTRYKEY.INVLID_REGISTRY_PATH">;

// --- values

// A value that does not exist, and an empty text, read as the default. A default for a value that does not exist is written
// into the settings, where people find it, when it is not empty (0, False), or in any case with `write_default`. Nothing is
// written over what cannot be read: the default is then the answer, too, but 0 for a number that is something else.
std::string Read_String(std::string_view path, std::string_view default_value, bool write_default = false);
std::uint32_t Read_DWORD(std::string_view path, std::uint32_t default_value, bool write_default = false);
bool Read_Boolean(std::string_view path, bool default_value, bool write_default = false);
std::optional<std::vector<std::uint8_t>> Read_Binary(std::string_view path);

// Changes answer 0, or the system's error code when nothing has changed. Missing keys are created.
void Write_String(std::string_view path, std::string_view value);
std::int32_t Write_String_Result(std::string_view path, std::string_view value);
std::int32_t Write_DWORD(std::string_view path, std::uint32_t value);
std::int32_t Write_Boolean(std::string_view path, bool value);
std::int32_t Write_Binary(std::string_view path, const std::vector<std::uint8_t>& value);
std::int32_t Delete_Value(std::string_view path);

// Gets a text when `Write_String` fails.
inline std::atomic<void (*)(std::string_view)> Failure_Report_Hook = nullptr;

// --- keys

bool Key_Exists(std::string_view path);

struct EntryCounts {
    std::int32_t keys = 0;
    std::int32_t values = 0;
    bool operator==(const EntryCounts&) const = default;
};
EntryCounts Count_Entries(std::string_view path);

// The name at an index from 0; empty behind the last.
std::string Enum_Key(std::string_view path, std::int32_t index);
// With `want_type` the letter of the value's type: "S" text, "N" number, "B" bytes, empty for what cannot be read.
std::string Enum_Value(std::string_view path, std::int32_t index, bool want_type);

std::int32_t Delete_Key(std::string_view path);  // without keys below it
std::int32_t Delete_Tree(std::string_view path); // as a whole or not at all
bool Copy_Key(std::string_view source, std::string_view target);

// --- this installation

// The keys of this installation's settings and of its user's, with "\" at the end. They are looked for at the first use: first
// the installation whose directory holds this executable, then the newest version.
std::string Base_Key();
std::string Per_User_Key();
void Select_Version(std::string_view version);
void Reset_Base_Key(); // looks again

// Without "\" at the end, as the settings name it.
std::string Get_Install_Dir();
// Directories below it, with "\" at the end.
std::string Get_Bin_Dir();
std::string Get_Protdll_Dir();
std::string Get_Resdll_Dir();
// Exists after the first call, if it can be created.
std::string Get_Appl_Dir();

std::string Get_Last_User_Logon_Name();
void Set_Last_User_Logon_Name(std::string_view name);
std::string Get_Last_User_Logon_Domain();
void Set_Last_User_Logon_Domain(std::string_view domain);
std::string Get_Last_User_Auth_Method();
void Set_Last_User_Auth_Method(std::string_view method);

} // namespace registrykey
