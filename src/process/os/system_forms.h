// Functions of the operating system with the interface that all programs of the system use: error codes, libraries, file times,
// searches for files, and starting programs with given streams.
//
// File handles are closed by their destructor. Functions for something that does not exist on this platform behave as if they
// had failed.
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

// The error code of the last system call that failed in this thread.
std::int32_t Get_Last_Error();
// The text of the operating system for the code, or "???" if it has none.
std::string Format_System_Error(std::int32_t code);

// --- libraries that are loaded at run time; the result is null if the library or the function does not exist

void* Load_Library(std::string_view name);
// Option 1 resolves the references of the library only when they are used. Options other than 0 and 1 throw a range error.
void* Load_Library_Ex(std::string_view name, std::span<const std::int32_t> options);
// Returns null if the library was released, otherwise the same module.
void* Free_Library(void* module);
void* Get_Proc_Address(void* module, std::string_view name);

// --- programs; programs.h describes command lines

struct TSTART_RESULT {
    std::int32_t Process_Id = 0; // 0 if the program was not started
    std::int32_t Error = 0;
};

// Programs always run under the account of this process. If a user name is given, the start fails.
struct TACCOUNT {
    std::string_view User_Name;
    std::string_view Domain;
    std::string_view Password;
};
// `application` is the program that is started, whatever the command line contains. If it is empty, the program is the first
// word of the command line.
TSTART_RESULT Start_Process(const TACCOUNT& account, const std::string& application, const std::string& command_line,
                            const std::string& directory, bool hidden);

// File descriptors: the first one becomes the standard input, the fourth one the standard output and standard error.
using TSTD_HANDLES = std::array<int, 4>;
TSTART_RESULT Start_Process_With_Handles(const TSTD_HANDLES& handles, const std::string& command_line);
TSTART_RESULT Start_Process_As_User_With_Handles(const TSTD_HANDLES& handles, const TACCOUNT& account,
                                                 const std::string& command_line, bool hidden);
// Returns 0 or an error code of the operating system.
std::int32_t Start_Process_In_New_Console(std::string_view title, const std::string& command_line,
                                          const std::string& directory);

// Waits until the process ends. This can be any process of the computer. Returns false if there is no process with this id.
// Throws a range error for a negative id.
bool Wait_For_Process(std::int32_t process_id);
bool Process_Exists(std::int32_t process_id);

enum class PRIORITY_CLASS : std::uint8_t { PC_IDLE, PC_NORMAL, PC_HIGH, PC_REALTIME };
// Sets the priority of this process. A priority above normal requires a right that few accounts have.
bool Set_Priority_Class(PRIORITY_CLASS priority);

enum class LOGON_KIND : std::uint8_t { LK_BATCH, LK_INTERACTIVE, LK_NETWORK, LK_SERVICE };
// Does nothing on this platform: the thread keeps its identity.
constexpr void Logon_And_Impersonate(std::string_view /*user_name*/, std::string_view /*password*/, LOGON_KIND /*kind*/) {}

// --- time formats

nrcalendar::ClockTime To_System_Time(TTIME time); // in UTC

// File times are in units of 100 nanoseconds since 1601-01-01 UTC, rounded to milliseconds. 0 means "no time". For a year
// outside 1901 to 2099, `From_File_Time` returns 0, and `To_File_Time` throws a range error.
using TFILETIME = std::uint64_t;
TFILETIME To_File_Time(TTIME time);
TTIME From_File_Time(TFILETIME time);

// Variant times are the number of days since 1899-12-30, with the time of day as the fraction, in the local time of this
// process. Throws TIME_ERROR if the number is not a valid date, and a range error for a year outside 1901 to 2099.
TTIME From_Variant_Time(double days);
double To_Variant_Time(TTIME time);

// --- files

// While a handle is open, the file cannot be opened again. Only several readers can have it open at the same time.
using TFILE_HANDLE = platform::Descriptor;
TFILE_HANDLE Open_File_Read_Write(std::string_view name); // creates the file if it does not exist
TFILE_HANDLE Open_File_For_Write(std::string_view name);
TFILE_HANDLE Open_File_For_Read(std::string_view name);

struct TFILE_TIMES {
    TTIME Creation = 0.0; // 0.0 if the file system does not store it
    TTIME Last_Access = 0.0;
    TTIME Last_Write = 0.0;
    bool Ok = false;
};
TFILE_TIMES Get_File_Times(const TFILE_HANDLE& file);
TFILE_TIMES Get_File_Times(std::string_view name);
// A time of 0.0 is not changed. The creation time is never changed.
bool Set_File_Times(const TFILE_HANDLE& file, TTIME creation, TTIME last_access, TTIME last_write);
bool Set_File_Times(std::string_view name, TTIME creation, TTIME last_access, TTIME last_write);

bool Set_File_Attributes_Normal(std::string_view name);
bool Set_Read_Only(std::string_view name, bool read_only); // like `os_services::Set_Read_Only_Flag`

// A search for the entries of a directory whose name matches a pattern. It ends when its handle is released.
struct TSEARCH;
struct TFIND_RESULT {
    std::shared_ptr<TSEARCH> Handle; // set only by `Find_First_File`; null if nothing was found
    std::int64_t Size = 0;
    TTIME Last_Write = 0.0;
    bool Found = false;
    krvu::sbutf8::BOUNDED_1000 Name;
};
// The pattern is a path. Its last name can contain "*" and "?".
TFIND_RESULT Find_First_File(std::string_view pattern);
TFIND_RESULT Find_Next_File(TSEARCH& search);

// Returns 0 for an unknown drive, 1 if the path does not exist, 2 removable, 3 fixed, 4 remote, 5 optical, 6 in memory.
std::uint32_t Get_Drive_Type(std::string_view root);

// Returns 0 or an error code of the operating system. The process needs the right to change the settings of the operating
// system. A name that contains a pattern character, "%" or a control character is refused.
std::int32_t Delete_File_On_Reboot(std::string_view name);

// --- the computer

constexpr std::int32_t Get_OS_Bits() { return 64; }

// At most 2147483647 KiB. `Available` is false if the operating system does not provide the number.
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
bool Free_Console(); // detaches from the controlling terminal; false if there is none

// --- functions of a desktop

constexpr void Set_Clipboard_Text(std::string_view /*text*/) {}
inline std::string Get_Clipboard_Text() { return std::string(platform::absent::clipboard_text); }
constexpr bool Play_Sound(std::string_view /*file*/, bool /*asynchronous*/, bool /*loop*/, bool /*interrupt*/) {
    return platform::absent::sound_file;
}
// Opens a file or address with the program that the desktop uses for it. The only valid verb is "open"; it can be empty.
bool Shell_Execute(std::string_view verb, std::string_view file);

// --- folders of the operating system; the result is empty if the folder does not exist on this platform

// 26: the settings of the user, 28: the data of the user, 35: the data of all programs, 40: the home directory of the user.
std::string Get_Special_Folder(std::int32_t folder);
inline std::string Get_Windows_Directory() { return std::string(platform::absent::system_directory); }
inline std::string Get_System_Directory() { return std::string(platform::absent::system_directory); }
inline std::string Get_32Bit_System_Directory() { return std::string(platform::absent::system_directory); }
constexpr bool Enable_WOW64_Redirection(bool /*enable*/) { return platform::absent::file_redirection; }

} // namespace os_services_windows
