// Reads and writes the settings of the installation, and returns the directories that are stored there.
//
//     registrykey::Read_String(registrykey::Base_Key() + "Log_Dir", "")
//
// A path consists of a root, the names of the keys and, for a value, the name of the value, separated by "\". One "\" at the
// end is ignored. The roots are HKEY_LOCAL_MACHINE, HKEY_CURRENT_USER, HKEY_USERS and HKEY_CLASSES_ROOT, in capitals. A path
// without a root or with too few names throws INVLID_REGISTRY_PATH. The functions throw no other errors.
//
// All settings are stored in one file (platform/settings/settings_store.h). 32-bit and 64-bit programs have the same settings.
// Any thread can use these functions.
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

// If a value does not exist or is an empty text, the default is returned. If it does not exist, the default is also written to
// the settings, so that people can find it there. But an empty text, 0 and False are written only with `write_default`. If a
// value cannot be read, nothing is written, and the default is returned. Only if a number has another type in the settings, the
// result is 0.
std::string Read_String(std::string_view path, std::string_view default_value, bool write_default = false);
std::uint32_t Read_DWORD(std::string_view path, std::uint32_t default_value, bool write_default = false);
bool Read_Boolean(std::string_view path, bool default_value, bool write_default = false);
std::optional<std::vector<std::uint8_t>> Read_Binary(std::string_view path);

// These return 0, or an error code of the operating system if nothing was changed. Missing keys are created.
void Write_String(std::string_view path, std::string_view value);
std::int32_t Write_String_Result(std::string_view path, std::string_view value);
std::int32_t Write_DWORD(std::string_view path, std::uint32_t value);
std::int32_t Write_Boolean(std::string_view path, bool value);
std::int32_t Write_Binary(std::string_view path, const std::vector<std::uint8_t>& value);
std::int32_t Delete_Value(std::string_view path);

// Called with an error message if `Write_String` fails.
inline std::atomic<void (*)(std::string_view)> Failure_Report_Hook = nullptr;

// --- keys

bool Key_Exists(std::string_view path);

struct EntryCounts {
    std::int32_t keys = 0;
    std::int32_t values = 0;
    bool operator==(const EntryCounts&) const = default;
};
EntryCounts Count_Entries(std::string_view path);

// Returns the name at an index. The first index is 0. The result is empty after the last name.
std::string Enum_Key(std::string_view path, std::int32_t index);
// With `want_type`, returns the type of the value instead of its name: "S" for a text, "N" for a number, "B" for bytes, or an
// empty text if the value cannot be read.
std::string Enum_Value(std::string_view path, std::int32_t index, bool want_type);

std::int32_t Delete_Key(std::string_view path);  // the key must not contain other keys
std::int32_t Delete_Tree(std::string_view path); // deletes either the complete tree or nothing
bool Copy_Key(std::string_view source, std::string_view target);

// --- this installation

// The keys of the settings of this installation and of its user, with "\" at the end. They are determined at the first use:
// this is the installation whose directory contains this program, otherwise the newest version.
std::string Base_Key();
std::string Per_User_Key();
void Select_Version(std::string_view version);
void Reset_Base_Key(); // the next use determines the keys again

// The directory of the installation as it is in the settings, without "\" at the end.
std::string Get_Install_Dir();
// Directories in the directory of the installation, with "\" at the end.
std::string Get_Bin_Dir();
std::string Get_Protdll_Dir();
std::string Get_Resdll_Dir();
// The directory of the applications. The first call creates it if it is missing.
std::string Get_Appl_Dir();

std::string Get_Last_User_Logon_Name();
void Set_Last_User_Logon_Name(std::string_view name);
std::string Get_Last_User_Logon_Domain();
void Set_Last_User_Logon_Domain(std::string_view domain);
std::string Get_Last_User_Auth_Method();
void Set_Last_User_Auth_Method(std::string_view method);

} // namespace registrykey
