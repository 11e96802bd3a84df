// Services of the operating system in the forms that the system's programs share: error codes, libraries, file times, searches,
// starting programs with given streams.
//
// Handles of files close themselves. What has no counterpart here answers as if it had failed.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "foundation/text/bounded_text.h"
#include "platform/absent.h"
#include "platform/descriptor.h"
#include "values/nrcalendar/calendar.h"

namespace os_services_windows {

using nrcalendar::TTIME;

// --- errors

// The error code of the system call that has just failed in the calling thread.
std::int32_t Get_Last_Error();
// The system's text; "???" when it has none.
std::string Format_System_Error(std::int32_t code);

// --- libraries that are loaded while the program runs; what is missing is null

void* Load_Library(std::string_view name);
// Option 1 leaves the library's references open until they are used; options other than 0 and 1 are a range error.
void* Load_Library_Ex(std::string_view name, std::span<const std::int32_t> options);
// Null when the library was released, else the same module.
void* Free_Library(void* module);
void* Get_Proc_Address(void* module, std::string_view name);

// --- programs; command lines as in OS_SERVICES_EXEC

struct TSTART_RESULT {
    std::int32_t Process_Id = 0; // 0 when the program was not started
    std::int32_t Error = 0;
};

// Programs run under the account of this process: with a user name the start fails.
struct TACCOUNT {
    std::string_view User_Name;
    std::string_view Domain;
    std::string_view Password;
};
// The application is the program to start, whatever the command line calls it; when it is empty, the command line says it.
TSTART_RESULT Start_Process(const TACCOUNT& account, const std::string& application, const std::string& command_line,
                            const std::string& directory, bool hidden);

// Descriptors: the first becomes the standard input, the fourth the standard output and standard error.
using TSTD_HANDLES = std::array<int, 4>;
TSTART_RESULT Start_Process_With_Handles(const TSTD_HANDLES& handles, const std::string& command_line);
TSTART_RESULT Start_Process_As_User_With_Handles(const TSTD_HANDLES& handles, const TACCOUNT& account,
                                                 const std::string& command_line, bool hidden);
// 0 or the system's error code.
std::int32_t Start_Process_In_New_Console(std::string_view title, const std::string& command_line,
                                          const std::string& directory);

// Any process. Waits for its end; False when there is none with that id. A range error for a negative id.
bool Wait_For_Process(std::int32_t process_id);
bool Process_Exists(std::int32_t process_id);

enum class PRIORITY_CLASS : std::uint8_t { PC_IDLE, PC_NORMAL, PC_HIGH, PC_REALTIME };
// Of this process. Above normal needs a right that few accounts have.
bool Set_Priority_Class(PRIORITY_CLASS priority);

enum class LOGON_KIND : std::uint8_t { LK_BATCH, LK_INTERACTIVE, LK_NETWORK, LK_SERVICE };
// Fails without a word, so that the thread keeps its identity.
constexpr void Logon_And_Impersonate(std::string_view /*user_name*/, std::string_view /*password*/, LOGON_KIND /*kind*/) {}

// --- time forms

nrcalendar::ClockTime To_System_Time(TTIME time); // in UTC

// Units of 100 nanoseconds since 1601-01-01 UTC, in whole milliseconds; 0 is no time, and so is a year outside 1901 to 2099.
using TFILETIME = std::uint64_t;
TFILETIME To_File_Time(TTIME time);
TTIME From_File_Time(TFILETIME time);

// Days since 1899-12-30 with the time of day as their fraction, in the local time of this process. TIME_ERROR for a number that
// is no such date, a range error for a year outside 1901 to 2099.
TTIME From_Variant_Time(double days);
double To_Variant_Time(TTIME time);

// --- files

// While a handle is open, the others fail to open the file, except that readers share it.
using TFILE_HANDLE = platform::Descriptor;
TFILE_HANDLE Open_File_Read_Write(std::string_view name); // creates the file when it is missing
TFILE_HANDLE Open_File_For_Write(std::string_view name);
TFILE_HANDLE Open_File_For_Read(std::string_view name);

struct TFILE_TIMES {
    TTIME Creation = 0.0; // stays 0.0 where the file system does not know it
    TTIME Last_Access = 0.0;
    TTIME Last_Write = 0.0;
    bool Ok = false;
};
TFILE_TIMES Get_File_Times(const TFILE_HANDLE& file);
TFILE_TIMES Get_File_Times(std::string_view name);
// 0.0 leaves a time as it is. The creation always stays.
bool Set_File_Times(const TFILE_HANDLE& file, TTIME creation, TTIME last_access, TTIME last_write);
bool Set_File_Times(std::string_view name, TTIME creation, TTIME last_access, TTIME last_write);

bool Set_File_Attributes_Normal(std::string_view name);
bool Set_Read_Only(std::string_view name, bool read_only); // as OS_SERVICES.Set_Read_Only_Flag

// A search for the entries of a directory whose name matches; dropping its handle ends it.
struct TSEARCH;
struct TFIND_RESULT {
    std::shared_ptr<TSEARCH> Handle; // only from `Find_First_File`, and null when it found nothing
    std::int64_t Size = 0;
    TTIME Last_Write = 0.0;
    bool Found = false;
    krvu::sbutf8::BOUNDED_1000 Name;
};
// The pattern is a path whose last name may hold "*" and "?".
TFIND_RESULT Find_First_File(std::string_view pattern);
TFIND_RESULT Find_Next_File(TSEARCH& search);

// 0 unknown, 1 no such path, 2 removable, 3 fixed, 4 remote, 5 optical, 6 in memory.
std::uint32_t Get_Drive_Type(std::string_view root);

// 0, or the system's error code: the right to change the system's settings is needed. A name with a pattern character, "%" or a
// control character is refused.
std::int32_t Delete_File_On_Reboot(std::string_view name);

// --- the computer

constexpr std::int32_t Get_OS_Bits() { return 64; }

// At most 2147483647 KiB; not available when the system does not tell.
struct TMEMORY_FIGURE {
    std::int32_t KiB = 0;
    bool Available = false;
};
TMEMORY_FIGURE Get_Available_Page_File(); // memory and swap together
TMEMORY_FIGURE Get_Available_Physical_Memory();

struct TPERFORMANCE_COUNTER {
    std::uint32_t High;
    std::uint32_t Low;
};
TPERFORMANCE_COUNTER Query_Performance_Counter(); // nanoseconds

void Debug_Break();

bool Has_Console_Title();
constexpr bool Alloc_Console() { return platform::absent::new_console; }
bool Free_Console(); // leaves the controlling terminal; False without one

// --- what only a desktop has

constexpr void Set_Clipboard_Text(std::string_view /*text*/) {}
inline std::string Get_Clipboard_Text() { return std::string(platform::absent::clipboard_text); }
constexpr bool Play_Sound(std::string_view /*file*/, bool /*asynchronous*/, bool /*loop*/, bool /*interrupt*/) {
    return platform::absent::sound_file;
}
// Opens a file or address with the program that the desktop has for it. The only verb is "open", which may be left out.
bool Shell_Execute(std::string_view verb, std::string_view file);

// --- folders of the system; those that do not exist here are empty

// 26 settings and 28 data of the user, 35 data of all programs, 40 the user's home.
std::string Get_Special_Folder(std::int32_t folder);
inline std::string Get_Windows_Directory() { return std::string(platform::absent::system_directory); }
inline std::string Get_System_Directory() { return std::string(platform::absent::system_directory); }
inline std::string Get_32Bit_System_Directory() { return std::string(platform::absent::system_directory); }
constexpr bool Enable_WOW64_Redirection(bool /*enable*/) { return platform::absent::file_redirection; }

} // namespace os_services_windows
