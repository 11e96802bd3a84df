// Ends the process after an internal fault: writes the fatal-error report, and defines the exit codes.
//
//     } catch (...) {
//         errortolog::Task_Crash(ERROR_KIND::THREAD_CRASH, std::current_exception(), "MessageProcessing");
//     }
//
// The report is written as error lines to the console and the log, and to the emergency file "SimpleWrite_ERROR" in the log
// directory. When a report has been started, the process ends within 15 seconds, even if something blocks. `Initialize`
// installs handlers that write reports for all other faults: for exceptions that leave a thread, `main` or a `noexcept`
// function, and for faults that are not exceptions.
#pragma once

#include <cstdint>
#include <exception>
#include <string>
#include <string_view>

#include "base/enumeration.h"

namespace errortolog {

// The reason why the process ends, which is also its exit code. 0 is a normal end.
ENUMERATION(ERROR_KIND, std::int32_t, MAIN_THREAD_CRASH = 1, THREAD_CRASH, KERNEL_ERROR, WD_ERROR, ODBC_ERROR,
            REPORT_ENGINE_ERROR = 7, APP_SYNCHRO_ERROR, EXT_FNCT_WD_ERROR, CLIENT_REFUSED_ERROR, STORAGE_ERROR)

// Stores what the reports say about the process, and the path of the emergency file. `main` calls this before it starts any
// thread, as soon as the command line, the kind of the process and the settings are known.
void Initialize();

// Writes the report and ends the process. The exit code is the kind, or 11 if there was no memory left, or 1 if the report
// could not be written completely. `where` is the place of the fault, usually the name of the thread. If several threads call
// this, only the first one writes its report.
[[noreturn]] void ERROR_TO_LOG(ERROR_KIND kind, const std::exception_ptr& error, std::string_view where) noexcept;
// Like ERROR_TO_LOG, for the outermost exception handler of a thread. It also checks the heap for damage.
[[noreturn]] void Task_Crash(ERROR_KIND kind, const std::exception_ptr& error, std::string_view where) noexcept;

// For an exception that nothing has caught: writes only to the emergency file. If there was no memory left, it ends the
// process. Otherwise it returns, and the caller must end the process.
void Last_Chance_Handler(const std::exception_ptr& error);

// Writes a line to the emergency file. Throws if the file cannot be written.
void Simple_Write(std::string_view text);

// Describes the process, its executable file and how long it has run, in lines that end with LF.
std::string Process_Header();

// --- exit codes

// The name of the exit code. It is empty for 0, and the number if the code has no name.
std::string Error_Kind_Image(std::int32_t code);
// "Error  4 (WD_ERROR)", or an empty text for 0.
std::string Exit_Error_Text(std::int32_t code);
// Writes this text as an error line.
void Put_Exit_Error(std::int32_t code);

// --- for later reports

// Stores an exception that occurred in a place that must not throw. The next report shows the last one that was stored.
void Record_Adjust_Exception(std::string_view where, const std::exception_ptr& error);

// The name of the program as it was entered in the command line.
std::string Program_Name();

} // namespace errortolog
