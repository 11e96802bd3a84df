// Files, directories, and information about this process and its computer.
//
// Names are UTF-8, and both "\" and "/" separate directories. Unless the comment of a function says otherwise, it reports a
// failure only with its result and does not throw. No function changes the current directory. If a symbolic link is deleted,
// the file or directory to which it points is kept.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/errors.h"
#include "platform/files/byte_file.h"
#include "process/arguments/arguments.h"
#include "values/nrcalendar/clock.h"

namespace os_services {

using platform::NAME_ERROR;
using DIRECTORY_ERROR = errors::Named<"DIRECTORY_ERROR">;

// --- whole files

bool File_Exists(std::string_view name); // false for a directory
// Creates an empty file. If the file exists, its contents are lost.
bool Can_Create_File(std::string_view name);

// Return the contents of the file. If it cannot be read completely, the first function returns nothing, and the second one
// throws NAME_ERROR.
std::optional<std::vector<std::uint8_t>> Read_File_To_Bytes(std::string_view name);
std::string Read_File_To_String(std::string_view name);
// Reads the file and returns its length, or -1 if it cannot be read completely.
std::int64_t Count_File_Bytes(std::string_view name);

bool Write_File(std::string_view name, std::string_view bytes);
// Throws a range error if the file cannot be read.
bool File_Equals(std::string_view name, std::string_view bytes);

// If copying fails, no incomplete copy remains. A file is never copied to itself. The attributes are access rights and times.
bool Copy_File(std::string_view source, std::string_view target, bool fail_if_exists = false, bool preserve_attributes = false);
// Can also move the file to another file system. If a file with the new name exists, it is kept, and the result is false.
bool Rename_File(std::string_view old_name, std::string_view new_name);
bool Delete_File(std::string_view name);

// --- attributes; a file is read-only if its owner has no right to write to it

bool Clear_File_Attributes(std::string_view name);
bool Set_Read_Only_Flag(std::string_view name, bool read_only);
bool Is_Writable_File_Flag(std::string_view name);

double Get_File_Size(std::string_view name); // KiB; -1.0 if the file does not exist

struct TFILE_STAMP {
    std::int64_t Size = 0; // bytes
    nrcalendar::TTIME Time = 0.0;
    bool Exists = false; // the file exists and can be read
};
TFILE_STAMP Get_File_Time_Stamp(std::string_view name);

// --- directories

bool Directory_Exists(std::string_view name); // true if it exists and can be listed
// Both create one directory, but not its parents. The first function throws DIRECTORY_ERROR if this fails, also if the
// directory already exists.
void Make_Directory(std::string_view name);
bool Try_Make_Directory(std::string_view name);
bool Is_Directory_Empty(std::string_view name);

// Without `recursive`, the directory must be empty. Throws DIRECTORY_ERROR if anything cannot be deleted. Other parts of the
// tree can already be deleted then.
void Remove_Directory_Tree(std::string_view name, bool recursive);
// Stops at the first entry that cannot be deleted, and returns false.
bool Delete_Directory_Contents(std::string_view name);
// Deletes a directory with its contents, or a file. `Delete_Path` and `Remove_Directory` throw DIRECTORY_ERROR if the contents
// were deleted but the directory itself cannot be removed.
bool Delete_Path(std::string_view name, bool is_directory);
enum class RemovalMode : std::uint8_t { RD_DIRECTORY_ONLY, RD_CONTENTS_ONLY, RD_CONTENTS_AND_DIRECTORY };
bool Remove_Directory(std::string_view name, RemovalMode mode);

// Searches a directory tree, and calls the action for every entry whose complete simple name matches the regular expression.
// This includes the entries "." and ".." of each directory. `number` counts the matching entries. If the expression begins with
// "?", "*", "+" or "|", "[ -z]" is inserted before it, so "*" matches all names that consist of characters from " " to "z". An
// empty expression means "*". Subdirectories that this process may not open, for example "lost+found", are treated as empty.
// Returns false if the search or the action fails: the result is then incomplete.
using FileAction = std::function<void(std::string_view full_name, std::int32_t number, bool& stop)>;
bool Find_Files(std::string_view root, std::string_view regular_expression, const FileAction& action);

double Get_Disk_Free_Space(std::string_view directory); // KiB that are free for this account; -1.0 if unknown

// --- path texts

// Replaces every "%NAME%" by the value that the function returns for the name. If a "%" has no second "%" after it, the result
// ends there.
std::string expand_references(std::string_view text, const std::function<std::string(const std::string& name)>& value_of);
// Replaces every "%NAME%" by the value of this environment variable, or by nothing if it does not exist. Throws the errors of
// `os_services_env::Get`.
std::string Expand_Path(std::string_view path);
// Returns the path up to and including its last separator, or ".\" if there is none.
std::string Dir_Name(std::string_view path);

// --- this process

// Ends the process immediately: no buffers are flushed, and other threads are not stopped first.
[[noreturn]] void Terminate_Self(std::int32_t exit_code);

std::string Get_Self_File_Name();

// The start address of the program: the one in the header of its file, and the actual one in memory.
struct TSELF_BASE {
    std::uint64_t Image_Base = 0;
    std::uint64_t Load_Base = 0;
};
TSELF_BASE Get_Self_Base_Address();

struct TCPU_TIMES {
    double Kernel_Seconds = 0.0;
    double User_Seconds = 0.0;
};
TCPU_TIMES Get_Current_Process_Times(); // divided by the number of processors
TCPU_TIMES Get_Current_Thread_Times();

std::int32_t Query_Number_Of_Processors(); // only those that this process may use

// A text that the process stores for its connection to the kernel. This text and the host name are set before other threads
// run.
std::string Get_Saved_Text();
void Set_Saved_Text(std::string_view text);

// --- this computer

arguments::TLANGUAGE Get_OS_Language();

// Returns the name that was set with `Set_Local_Host_Name`, if there is one and `use_saved` is true. Otherwise returns the name
// of the computer, or "localhost" if that is unknown.
std::string Get_Local_Host_Name(bool use_saved);
void Set_Local_Host_Name(std::string_view name); // at most 80 bytes

// Shuts down this computer. For any other computer, the result is false. The timeout is used in whole minutes, and applications
// are always closed. Throws a range error for a negative timeout.
bool System_Shutdown(std::string_view machine, std::string_view message, std::int32_t timeout_seconds, bool force, bool reboot);
// Rings the bell of the terminal, which has only one tone. Returns false without a terminal.
bool Beep(std::uint32_t hertz, std::uint32_t milliseconds);

// Returns 32 random hexadecimal digits.
std::string New_Guid_Text();

// --- blocks of memory by handle

void* Global_Alloc(std::uint32_t flags, std::size_t size); // flag 64 clears the block; throws STORAGE_ERROR without memory
void* Global_Lock(void* block);                            // returns its address
bool Global_Unlock(void* block);                           // true if it is still locked
void* Global_Free(void* block);                            // returns null

} // namespace os_services
