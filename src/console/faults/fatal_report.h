// The end of a process that has met a fault of its own: the fatal-error report, and the exit codes.
//
//     } catch (...) {
//         errortolog::Task_Crash(ERROR_KIND::THREAD_CRASH, std::current_exception(), "MessageProcessing");
//     }
//
// The report goes to the console and the log as error lines, and to the emergency file "SimpleWrite_ERROR" in the log
// directory. Once it has begun, the process ends within 15 seconds, whatever hangs. What escapes the body of a thread, the
// program's last handler or a `noexcept`, and faults that are no exceptions, leave their reports through the handlers that
// `Initialize` sets.
#pragma once

#include <cstdint>
#include <exception>
#include <string>
#include <string_view>

#include "base/enumeration.h"

namespace errortolog {

// Why the process ends: its exit code, too. 0 is a normal end.
ENUMERATION(ERROR_KIND, std::int32_t, MAIN_THREAD_CRASH = 1, THREAD_CRASH, KERNEL_ERROR, WD_ERROR, ODBC_ERROR,
            REPORT_ENGINE_ERROR = 7, APP_SYNCHRO_ERROR, EXT_FNCT_WD_ERROR, CLIENT_REFUSED_ERROR, STORAGE_ERROR)

// Start of the unit: notes what reports say about the process, and where the emergency file is. `main` calls it before any
// thread starts, once the command line, the own process kind and the settings are known.
void Initialize();

// Writes the report and ends the process, with the kind as exit code unless memory was exhausted (11) or the report itself
// failed (1). `where` names the place, usually the thread. Of several threads that come here the first one reports.
[[noreturn]] void ERROR_TO_LOG(ERROR_KIND kind, const std::exception_ptr& error, std::string_view where) noexcept;
// The same for the last handler of a thread.
[[noreturn]] void Task_Crash(ERROR_KIND kind, const std::exception_ptr& error, std::string_view where) noexcept;

// For an exception without any handler: writes to the emergency file alone. It comes back unless memory was exhausted; the
// process is to end then.
void Last_Chance_Handler(const std::exception_ptr& error);

// One line for the emergency file. What the file refuses is raised.
void Simple_Write(std::string_view text);

// The process, its executable and its run time, in lines that end with LF.
std::string Process_Header();

// --- exit codes

// Empty for 0; the number for a code without a name.
std::string Error_Kind_Image(std::int32_t code);
// "Error  4 (WD_ERROR)"; empty for 0.
std::string Exit_Error_Text(std::int32_t code);
// The same as an error line.
void Put_Exit_Error(std::int32_t code);

// --- for later reports

// An exception that was met where none may be raised: the next report shows the last one.
void Record_Adjust_Exception(std::string_view where, const std::exception_ptr& error);

// The program as it was typed.
std::string Program_Name();

} // namespace errortolog
