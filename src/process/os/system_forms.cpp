#include "process/os/system_forms.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <limits>

#include "platform/child_process.h"
#include "platform/clock.h"
#include "platform/dynamic_library.h"
#include "platform/files/path.h"
#include "platform/process_figures.h"
#include "platform/service/restart.h"
#include "platform/terminal/terminal.h"
#include "process/os/console_title.h"
#include "process/os/environment.h"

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

bool Free_Console() { return platform::leave_terminal(); }

std::int32_t Delete_File_On_Reboot(std::string_view name) { return platform::delete_at_restart(name); }

bool Shell_Execute(std::string_view verb, std::string_view file) {
    if (!verb.empty() && verb != "open") return false;
    std::string path = platform::native_path(file);
    if (path.empty()) return false;
    if (path.starts_with('-')) path.insert(0, "./"); // otherwise the program would read it as an option
    ProgramStart start;
    start.words = {"xdg-open", path};
    start.own_session = true;
    return start_program(std::move(start)).Error == 0;
}

std::string Get_Special_Folder(std::int32_t folder) {
    const std::string home = os_services_env::Get("HOME");
    const auto user_folder = [&](std::string_view variable, const char* below_home) {
        const std::string named = os_services_env::Get(variable);
        if (named.starts_with('/')) return named; // a relative path is ignored
        return home.empty() ? "" : home + below_home;
    };
    switch (folder) {
    case 26: return user_folder("XDG_CONFIG_HOME", "/.config");
    case 28: return user_folder("XDG_DATA_HOME", "/.local/share");
    case 35: return "/var/lib";
    case 40: return home;
    default: return {};
    }
}

} // namespace os_services_windows
