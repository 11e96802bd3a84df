#include "quillon/databases/start_up.h"

#include <algorithm>
#include <chrono>
#include <exception>
#include <string>
#include <thread>
#include <vector>

#include "client/connection/exit_process.h"
#include "client/connection/send.h"
#include "console/faults/fatal_report.h"
#include "console/hub/hub.h"
#include "console/monitors/text_log.h"
#include "console/texts/result_texts.h"
#include "console/texts/version.h"
#include "foundation/clocks/elapsed_time.h"
#include "messages/m-d/structures.h"
#include "process/arguments/arguments.h"
#include "process/diagnostics/assertions.h"
#include "process/os/console_title.h"
#include "quillon/databases/database_definitions.h"
#include "quillon/databases/new_connection.h"
#include "quillon/databases/queue_length.h"
#include "quillon/databases/redundancy_change.h"
#include "quillon/diagnostics/performance_samples.h"
#include "quillon/diagnostics/watchdog.h"
#include "quillon/reports/log.h"
#include "quillon/state/process_state.h"
#include "quillon/tables/old_rows/periodic_delete.h"

namespace utility {

using cono::Line_Kind;
using textlog::Default_Log;
using namespace std::chrono_literals;

namespace {

// --- the connect answer

void end_refused_process(std::uint8_t result) {
    cono::Put_Line("Connect Error  " + err_text::Error_Text(mess32::TRESULTCODE{result}), Line_Kind::E);
    std::this_thread::sleep_for(2s);
    client::Exit_Process(enumeration::code(errortolog::ERROR_KIND::CLIENT_REFUSED_ERROR));
}

void ask_for_definitions(std::uint32_t priority) {
    m::d::CGETSTRUCTSDEFDATA structures;
    client::Send_Message(structures, {.priority = priority});
    m::o::CSENDCHILDRENMSG objects;
    client::Send_Message(objects, {.priority = priority});
}

void open_process_log() {
    constexpr std::int32_t size_mb = 10;
    const std::string workstation = arguments::Workstation_Name;
    const std::string name = workstation == "SELF" ? "Quillon" : "Quillon_" + workstation;
    if (!Open(Default_Log(), size_mb, arguments::Application_Name.get(), name)) {
        cono::Put_Line("Error creating log " + Main_Path(Default_Log()), Line_Kind::E);
    }
    Put_Line_Long(Default_Log(),
                  "Quillon " + std::string(nrstruct_sql::Driver_Kind_Text()) + " starting (Norda QLN " +
                      std::string(version_info::Version()) + " REL." + std::string(version_info::Release()) + ")",
                  false, false);
}

// --- the end of the definitions

void note_queue_lengths() {
    if (arguments::Queue_Log_Threshold <= 0) return;
    Performance_Log_On = true;
    Put_Line(Default_Log(), "Performance logging is ON", false, false);
}

std::vector<std::shared_ptr<TCONDETAIL>> open_permanent_connections() {
    std::vector<std::shared_ptr<TCONDETAIL>> opened;
    for (const auto& database : All_Databases()) {
        try {
            PreConnect(database);
            const synchro::Guard guard(database->lock);
            database->connects.Iterate([&](const CLOGCONNECT& element) {
                if (element.Det->number <= element.Det->parameters().PRE) opened.push_back(element.Det);
            });
        } catch (const std::exception&) {
            Db_Write_Log(*database, "PreConnect - exception " + assertutils::information(assertutils::occurrence()));
        }
    }
    return opened;
}

// A worker thread gives its first sign of life when it has connected to its database, or has failed to connect.
void wait_for_first_attempts(const std::vector<std::shared_ptr<TCONDETAIL>>& connections) {
    constexpr double most_seconds = 3.0;
    const std::int64_t start = rt_util::Now();
    while (std::ranges::any_of(connections, [](const auto& con) { return con->last_alive == 0; }) &&
           rt_util::Seconds_Since(start) < most_seconds) {
        std::this_thread::sleep_for(10ms);
    }
}

} // namespace

void Handle_Ans_Connect(const m::CANSCONNECT& message) {
    if (message.info.outcome != 0) return end_refused_process(message.info.outcome);
    Abort_Earlier_Clients(client::Request_Connection - 1);
    Redundancy_State = message.info.redundancy_state;
    if (const std::int32_t period = arguments::Database_Watchdog_Timeout; period > 0) Watchdog_Period = period;
    ask_for_definitions(message.header.priority);
    Update_Title_Banner();
    open_process_log();
}

void On_It_Is_All(const m::o::CITISALLMSG&) {
    sv_system_qlndbperf::Open();
    if (Definitions_Complete.exchange(true)) return;
    if (!arguments::Keep_Console_Window) consolewin::Minimize_Console();
    note_queue_lengths();
    const auto permanent = open_permanent_connections();
    Start_Periodic_Delete();
    Start_Watchdog();
    Start_Performance_Samples();
    wait_for_first_attempts(permanent);
}

} // namespace utility
