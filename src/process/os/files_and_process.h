// Files, directories, and facts about this process and its computer.
//
// Names are UTF-8 and separate directories with "\" or "/". Unless an operation says otherwise, a failure is its plain result
// and nothing is raised. No operation changes the current directory. A symbolic link is deleted itself, never what it leads to.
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

bool File_Exists(std::string_view name); // a directory is no file
// Creates the file empty: an existing one loses its content.
bool Can_Create_File(std::string_view name);

// The content. Nothing, or a NAME_ERROR, when it cannot be read to its end.
std::optional<std::vector<std::uint8_t>> Read_File_To_Bytes(std::string_view name);
std::string Read_File_To_String(std::string_view name);
// The length found by reading; -1 when the file cannot be read to its end.
std::int64_t Count_File_Bytes(std::string_view name);

bool Write_File(std::string_view name, std::string_view bytes);
// A range error when the file cannot be read.
bool File_Equals(std::string_view name, std::string_view bytes);

// A failure leaves no part of a copy behind; a file is never copied onto itself. The attributes are access rights and times.
bool Copy_File(std::string_view source, std::string_view target, bool fail_if_exists = false, bool preserve_attributes = false);
// Also to another file system. A file that has the new name stays, and the result is False.
bool Rename_File(std::string_view old_name, std::string_view new_name);
bool Delete_File(std::string_view name);

// --- attributes. A file is read-only when its owner may not write it.

bool Clear_File_Attributes(std::string_view name);
bool Set_Read_Only_Flag(std::string_view name, bool read_only);
bool Is_Writable_File_Flag(std::string_view name);

double Get_File_Size(std::string_view name); // KiB; -1.0 when there is none

struct TFILE_STAMP {
    std::int64_t Size = 0; // bytes
    nrcalendar::TTIME Time = 0.0;
    bool Exists = false; // and can be read
};
TFILE_STAMP Get_File_Time_Stamp(std::string_view name);

// --- directories

bool Directory_Exists(std::string_view name); // and can be listed
// One level. A DIRECTORY_ERROR when it fails, also for a directory that exists.
void Make_Directory(std::string_view name);
bool Try_Make_Directory(std::string_view name);
bool Is_Directory_Empty(std::string_view name);

// Without `recursive` the directory must be empty. A DIRECTORY_ERROR when anything cannot be deleted; the rest may be gone.
void Remove_Directory_Tree(std::string_view name, bool recursive);
// Stops at the first entry that cannot be deleted.
bool Delete_Directory_Contents(std::string_view name);
// A directory with its contents, or a file. Both raise a DIRECTORY_ERROR when an emptied directory itself cannot be removed.
bool Delete_Path(std::string_view name, bool is_directory);
enum class RemovalMode : std::uint8_t { RD_DIRECTORY_ONLY, RD_CONTENTS_ONLY, RD_CONTENTS_AND_DIRECTORY };
bool Remove_Directory(std::string_view name, RemovalMode mode);

// Walks a directory tree and calls the action for every entry whose simple name matches as a whole, "." and ".." of each
// directory included, with the entry's number among them. An empty pattern takes the names from " " to "z"; one that begins
// with "?", "*", "+" or "|" repeats such characters. Subdirectories that this process may not open, such as "lost+found", count
// as empty. False when the walk or the action fails: what was found until then is not all.
using FileAction = std::function<void(std::string_view full_name, std::int32_t number, bool& stop)>;
bool Find_Files(std::string_view root, std::string_view regular_expression, const FileAction& action);

double Get_Disk_Free_Space(std::string_view directory); // KiB that this account may still use; -1.0 when it cannot be read

// --- path texts

// Replaces every "%NAME%" by the value that the function gives for the name. A "%" without its partner ends the text.
std::string expand_references(std::string_view text, const std::function<std::string(const std::string& name)>& value_of);
// The same with the variables that OS_SERVICES_ENV reads, and its failures; unknown ones are empty.
std::string Expand_Path(std::string_view path);
// Up to the last separator, which stays; ".\" when there is none.
std::string Dir_Name(std::string_view path);

// --- this process

// At once: nothing is flushed, and no other thread is stopped first.
[[noreturn]] void Terminate_Self(std::int32_t exit_code);

std::string Get_Self_File_Name();

// Where the program's image begins: by its own header, and in memory.
struct TSELF_BASE {
    std::uint64_t Image_Base = 0;
    std::uint64_t Load_Base = 0;
};
TSELF_BASE Get_Self_Base_Address();

struct TCPU_TIMES {
    double Kernel_Seconds = 0.0;
    double User_Seconds = 0.0;
};
TCPU_TIMES Get_Current_Process_Times(); // divided by the computer's processors
TCPU_TIMES Get_Current_Thread_Times();

std::int32_t Query_Number_Of_Processors(); // those that this process may use

// A text that a process keeps for the connect to its kernel. Both this and the host name are set before other threads run.
std::string Get_Saved_Text();
void Set_Saved_Text(std::string_view text);

// --- this computer

arguments::TLANGUAGE Get_OS_Language();

// The name that `Set_Local_Host_Name` has set, when it may be used; else the computer's own, or "localhost".
std::string Get_Local_Host_Name(bool use_saved);
void Set_Local_Host_Name(std::string_view name); // at most 80 bytes

// Of this computer: any other gives False. Whole minutes are waited, and applications are always closed. A range error for a
// negative time-out.
bool System_Shutdown(std::string_view machine, std::string_view message, std::int32_t timeout_seconds, bool force, bool reboot);
// Rings the terminal's bell, which has one tone; False without a terminal.
bool Beep(std::uint32_t hertz, std::uint32_t milliseconds);

// 32 random hexadecimal digits.
std::string New_Guid_Text();

// --- blocks of memory by handle

void* Global_Alloc(std::uint32_t flags, std::size_t size); // flag 64 clears the block; a STORAGE_ERROR when there is none
void* Global_Lock(void* block);                            // its address
bool Global_Unlock(void* block);                           // whether it is still locked
void* Global_Free(void* block);                            // null

} // namespace os_services
