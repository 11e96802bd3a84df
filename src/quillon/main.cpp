// The program's entry.
#include <algorithm>
#include <chrono>
#include <cstdint>
#include <exception>
#include <limits>
#include <string>
#include <thread>

#include "client/connection/connect.h"
#include "client/connection/end_of_process.h"
#include "client/dispatch/hooks.h"
#include "client/redundancy/change_over.h"
#include "client/redundancy/class_dispatch.h"
#include "client/start.h"
#include "console/faults/fatal_report.h"
#include "console/hub/hub.h"
#include "console/hub/line.h"
#include "console/hub/quit_input.h"
#include "console/monitors/message_trace.h"
#include "console/service/service_mode.h"
#include "console/texts/version.h"
#include "process/arguments/arguments.h"
#include "process/arguments/parsing.h"
#include "process/diagnostics/debug_categories.h"
#include "process/os/console_title.h"
#include "process/os/files_and_process.h"
#include "quillon/reports/log.h"
#include "quillon/start_list.h"
#include "streams/shmem/single_copy.h"

namespace {

using cono::Line_Kind;
using errortolog::ERROR_KIND;

void read_arguments() {
    debuginfo::Set(cono::categories.file_log, true, true);
    argset::Parse_Command_Line(false);
    mainservice::decide_mode();
}

void show_help_and_end(const std::string& help) {
    arguments::Service_Mode = 0;  // service mode has no screen
    cono::Init({.files = false}); // do not open log files: they may belong to a running process, or be needed after a failure
    cono::Put_Line(help, Line_Kind::I);
    client::End_Of_Process(0);
}

void show_banner() {
    const std::string banner = version_info::Banner(arguments::Workstation_Name.get(), "", 0, -1);
    consolewin::Set_Title(banner);
    cono::SetCustomHeader(banner);
}

// The name of the server in the lines about the connection.
std::string server() {
    const std::string name = arguments::Server_Name;
    return name.empty() ? "local Norda Server" : "Norda Server : " + name;
}

void connect() {
    cono::Put_Line("Connect to " + server() + "...", Line_Kind::I);
    const auto result = client::Connect("QLN", false, true);
    arguments::Offline_Allowed = false; // from now on a lost kernel ends the process
    if (result != ipc::TCONNECTRESULT::CROK) {
        cono::Put_Line("Connection to " + server() + " failed! Error = " + std::string(enumeration::image(result)),
                       Line_Kind::E);
        std::this_thread::sleep_for(std::chrono::seconds(1));
        client::End_Of_Process(enumeration::code(ERROR_KIND::KERNEL_ERROR));
    }
    cono::Put_Line("   Connect O.K.", Line_Kind::I);
    cono::Put_Line("Successfully Connected to " + server(), Line_Kind::I);
}

void serve_until_stopped() {
    constexpr std::int32_t longest = std::numeric_limits<std::int32_t>::max() / 1000;
    mainservice::Start_Service_Mode(std::clamp<std::int32_t>(arguments::Server_Wait_Limit, 0, longest) * 1000, nullptr);
    connect();
    mainservice::Wait_For_Stop();
}

void serve_until_quit() {
    connect();
    coni::Wait_For_Quit();
}

void run() {
    read_arguments();
    class_dispatch::Install();
    client::Start_Tasks();
    if (const std::string help = arguments::Start_Message; !help.empty()) show_help_and_end(help);

    client::Exit_Callback = &client::End_Of_Process;
    applsynchro::End_Process_Hook = &client::End_Of_Process;
    arguments::Message_Trace_Callback = &debugpipe::Trace;
    show_banner(); // set it first, because the header of the log contains it
    cono::EnableScreen(true);
    client::Init_Redundancy();
    mainservice::In_Service_Mode() ? serve_until_stopped() : serve_until_quit();
    client::End_Of_Process(0);
}

} // namespace

int main(int argument_count, char** arguments) {
    try {
        start_list::start_units(argument_count, arguments);
        run();
    } catch (const std::exception&) {
        cono::enable_missing_outputs();
        utility::Log_And_Alarm({}, "Main thread exception: ");
    }
    // Ends the process immediately, while the other threads are still running.
    os_services::Terminate_Self(enumeration::code(ERROR_KIND::MAIN_THREAD_CRASH));
}
