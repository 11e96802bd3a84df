#include "process/os/system_forms.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <limits>

#include "platform/child_process.h"
#include "platform/clock.h"
#include "platform/dynamic_library.h"
#include "platform/process_figures.h"
#include "process/os/console_title.h"

namespace os_services_windows {

namespace {

using platform::ChildProcess;
using platform::ProgramStart;

TSTART_RESULT start_program(ProgramStart start) {
    const ChildProcess program(std::move(start));
    return {program.id(), program.error()};
}

ProgramStart with_handles(const TSTD_HANDLES& handles, const std::string& command_line) {
    ProgramStart start;
    start.words = platform::split_command_line(command_line);
    start.streams = {handles[0], handles[3], handles[3]};
    return start;
}

std::int32_t checked_id(std::int32_t process_id) {
    if (process_id < 0) throw errors::RANGE_ERROR("negative process id");
    return process_id;
}

TMEMORY_FIGURE memory_figure(std::uint64_t bytes, const platform::SystemMemory& memory) {
    if (memory.total == 0) return {};
    constexpr std::uint64_t most = std::numeric_limits<std::int32_t>::max();
    return {static_cast<std::int32_t>(std::min(bytes / 1024, most)), true};
}

} // namespace

std::int32_t Get_Last_Error() { return errno; }

std::string Format_System_Error(std::int32_t code) {
    const char* text = strerrordesc_np(code);
    return text ? text : "???";
}

void* Load_Library(std::string_view name) { return platform::load_library(name, platform::Resolve::NOW); }

void* Load_Library_Ex(std::string_view name, std::span<const std::int32_t> options) {
    if (std::ranges::any_of(options, [](std::int32_t option) { return option != 0 && option != 1; })) {
        throw errors::RANGE_ERROR("unknown library option");
    }
    const bool later = std::ranges::find(options, 1) != options.end();
    return platform::load_library(name, later ? platform::Resolve::WHEN_USED : platform::Resolve::NOW);
}

void* Free_Library(void* module) { return platform::free_library(module) ? nullptr : module; }

void* Get_Proc_Address(void* module, std::string_view name) { return platform::library_function(module, name); }

TSTART_RESULT Start_Process(const TACCOUNT& account, const std::string& application, const std::string& command_line,
                            const std::string& directory, bool /*hidden*/) {
    if (!account.User_Name.empty()) return {0, platform::absent::other_account};
    ProgramStart start;
    start.program = application;
    start.words = platform::split_command_line(command_line);
    if (start.words.empty() && !application.empty()) start.words = {application};
    start.directory = directory;
    return start_program(std::move(start));
}

TSTART_RESULT Start_Process_With_Handles(const TSTD_HANDLES& handles, const std::string& command_line) {
    return start_program(with_handles(handles, command_line));
}

TSTART_RESULT Start_Process_As_User_With_Handles(const TSTD_HANDLES& /*handles*/, const TACCOUNT& /*account*/,
                                                 const std::string& /*command_line*/, bool /*hidden*/) {
    return {0, platform::absent::other_account};
}

std::int32_t Start_Process_In_New_Console(std::string_view /*title*/, const std::string& command_line,
                                          const std::string& directory) {
    ProgramStart start;
    start.words = platform::split_command_line(command_line);
    start.directory = directory;
    start.own_session = true;
    return start_program(std::move(start)).Error;
}

bool Wait_For_Process(std::int32_t process_id) { return platform::wait_for_process(checked_id(process_id)); }

bool Process_Exists(std::int32_t process_id) { return platform::process_exists(checked_id(process_id)); }

bool Set_Priority_Class(PRIORITY_CLASS priority) {
    if (priority > PRIORITY_CLASS::PC_REALTIME) throw errors::RANGE_ERROR("unknown priority class");
    return platform::set_priority(static_cast<platform::Priority>(priority));
}

TMEMORY_FIGURE Get_Available_Page_File() {
    const platform::SystemMemory memory = platform::system_memory();
    return memory_figure(memory.available + memory.free_swap, memory);
}

TMEMORY_FIGURE Get_Available_Physical_Memory() {
    const platform::SystemMemory memory = platform::system_memory();
    return memory_figure(memory.available, memory);
}

TPERFORMANCE_COUNTER Query_Performance_Counter() {
    const auto count = static_cast<std::uint64_t>(platform::steady_clock());
    return {static_cast<std::uint32_t>(count >> 32), static_cast<std::uint32_t>(count)};
}

void Debug_Break() { platform::break_for_debugger(); }

bool Has_Console_Title() { return !consolewin::Get_Title().empty(); }

} // namespace os_services_windows
