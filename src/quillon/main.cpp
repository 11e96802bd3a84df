// The program's entry.
#include <exception>
#include <string>

#include "console/coni.h"
#include "console/cono.h"
#include "console/cono_line.h"
#include "console/debugpipe.h"
#include "console/errortolog.h"
#include "console/version_info.h"
#include "process/argset.h"
#include "process/arguments.h"
#include "process/assertutils.h"
#include "process/consolewin.h"
#include "process/debuginfo.h"
#include "process/os_services.h"
#include "process/periodic_actions.h"
#include "process/safeterm.h"
#include "quillon/start_list.h"

namespace {

using cono::Line_Kind;

void read_arguments() {
    debuginfo::Set(cono::categories.file_log, true, true);
    argset::Parse_Command_Line(false);
    arguments::Service_Mode = 0; // no service manager has started this process
}

void start_threads() {
    gptask::Start();
    periodic_actions::Enable(true);
}

void show_banner() {
    const std::string banner = version_info::Banner(arguments::Workstation_Name.get(), "", 0, -1);
    consolewin::Set_Title(banner);
    cono::SetCustomHeader(banner);
}

void run() {
    read_arguments();
    start_threads();
    if (const std::string help = arguments::Start_Message; !help.empty()) {
        cono::EnableScreen(true);
        cono::Put_Line(help, Line_Kind::I);
        return;
    }
    arguments::Message_Trace_Callback = &debugpipe::Trace;
    show_banner(); // first, so that the log's header has it
    cono::EnableScreen(true);
    coni::Wait_For_Quit();
}

} // namespace

int main(int argument_count, char** arguments) {
    auto exit_code = errortolog::ERROR_KIND{};
    try {
        start_list::start_units(argument_count, arguments);
        run();
    } catch (const std::exception&) {
        cono::enable_missing_outputs();
        cono::Put_Line("Main thread exception: " + assertutils::information(assertutils::occurrence()), Line_Kind::E);
        exit_code = errortolog::ERROR_KIND::MAIN_THREAD_CRASH;
    }
    // At once, while the other threads run.
    os_services::Terminate_Self(enumeration::code(exit_code));
}
