// Starting other programs.
//
// A command line is the program and its arguments, separated by blanks; what stands between double quotes is one word. There is
// no shell. The program gets no open file of this process besides its standard streams.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "foundation/containers/blob.h"
#include "process/os/system_forms.h"

namespace os_services_exec {

struct TEXECUTE_PARAMETERS {
    std::string Command_Line;
    bool Wait = false;          // for the program's end
    bool New_Console = false;   // runs away from this process's terminal; what it writes there is dropped
    std::string Directory = {}; // empty: the current one
    bool Return_Process_Id = false;
    bool Hidden = false;
    // Get all that the program writes to standard output and standard error; only with `Wait`. Its standard input is empty
    // then.
    controlledblob::CBLOB* Output = nullptr;
    controlledblob::CBLOB* Errors = nullptr;
};

// After waiting the program's exit code: 128 plus the signal's number when a signal has ended it. Otherwise the program's id
// when that is wanted, else 0. On failure 0 when the id is wanted, else the system's error code.
std::int32_t Execute(const TEXECUTE_PARAMETERS& parameters);

enum class EXEC_STATUS : std::uint8_t {
    EXEC_FINISHED,        // the result is the exit code
    EXEC_TIMED_OUT,       // -1 when the program was ended, else its id: it goes on
    EXEC_NOT_STARTED,     // for these the system's error code
    EXEC_WAIT_FAILED,     // the program goes on
    EXEC_TERMINATE_FAILED // likewise
};
struct TEXECUTE_RESULT {
    EXEC_STATUS Status;
    std::int32_t Result;
};
// The time-out is in milliseconds, 0 for none; a range error when it is negative.
TEXECUTE_RESULT Execute_With_Timeout(const std::string& command_line, bool new_console, const std::string& directory,
                                     bool hidden, std::int32_t timeout, bool terminate);

// What a process holds; 0 when there is none with that id. Graphical objects do not exist here.
std::uint32_t Get_Handle_Count(std::int32_t process_id);
constexpr std::uint32_t Get_GDI_Objects(std::int32_t /*process_id*/) { return 0; }
constexpr std::uint32_t Get_USER_Objects(std::int32_t /*process_id*/) { return 0; }

using os_services_windows::Free_Library;
using os_services_windows::Get_Proc_Address;
using os_services_windows::Load_Library;
using os_services_windows::Load_Library_Ex;

} // namespace os_services_exec
