// Starts other programs.
//
// A command line consists of the program and its arguments, separated by blanks. Text in double quotes is one argument. No
// shell is used. The program inherits only the standard streams, but no other open files of this process.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "foundation/containers/blob.h"
#include "process/os/system_forms.h"

namespace os_services_exec {

struct TEXECUTE_PARAMETERS {
    std::string Command_Line;
    bool Wait = false;          // wait until the program has ended
    bool New_Console = false;   // run it without the terminal of this process; its output is lost
    std::string Directory = {}; // the current directory if empty
    bool Return_Process_Id = false;
    bool Hidden = false;
    // Receive everything that the program writes to its standard output and standard error. They are used only with `Wait`. The
    // standard input of the program is then empty.
    controlledblob::CBLOB* Output = nullptr;
    controlledblob::CBLOB* Errors = nullptr;
};

// With `Wait`, returns the exit code of the program, or 128 plus the number of the signal that has ended it. Otherwise returns
// the process id if `Return_Process_Id` is set, or 0. If the start fails, returns 0 if `Return_Process_Id` is set, otherwise an
// error code of the operating system.
std::int32_t Execute(const TEXECUTE_PARAMETERS& parameters);

enum class EXEC_STATUS : std::uint8_t {
    EXEC_FINISHED,        // `Result` is the exit code
    EXEC_TIMED_OUT,       // -1 if the program was killed; otherwise its id, and it is still running
    EXEC_NOT_STARTED,     // here and below, an error code of the operating system
    EXEC_WAIT_FAILED,     // the program is still running
    EXEC_TERMINATE_FAILED // the program is still running
};
struct TEXECUTE_RESULT {
    EXEC_STATUS Status;
    std::int32_t Result;
};
// The timeout is in milliseconds; 0 means no timeout. A negative timeout throws a range error. With `terminate`, the program is
// killed after the timeout.
TEXECUTE_RESULT Execute_With_Timeout(const std::string& command_line, bool new_console, const std::string& directory,
                                     bool hidden, std::int32_t timeout, bool terminate);

// The number of objects that a process has open, or 0 if there is no process with this id. There are no graphical objects on
// this platform.
std::uint32_t Get_Handle_Count(std::int32_t process_id);
constexpr std::uint32_t Get_GDI_Objects(std::int32_t /*process_id*/) { return 0; }
constexpr std::uint32_t Get_USER_Objects(std::int32_t /*process_id*/) { return 0; }

using os_services_windows::Free_Library;
using os_services_windows::Get_Proc_Address;
using os_services_windows::Load_Library;
using os_services_windows::Load_Library_Ex;

} // namespace os_services_exec
