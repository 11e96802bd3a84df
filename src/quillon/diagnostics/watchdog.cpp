#include "quillon/diagnostics/watchdog.h"

#include <array>
#include <cstdint>
#include <exception>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

#include "console/faults/fatal_report.h"
#include "foundation/text/numbers/image.h"
#include "platform/memory.h"
#include "platform/thread.h"
#include "process/os/files_and_process.h"
#include "quillon/diagnostics/connections.h"
#include "quillon/reports/log.h"
#include "quillon/reports/system_alarms.h"
#include "quillon/state/process_state.h"

namespace utility {

namespace {

using number::image;

[[noreturn]] void end_process(TDBDETAIL& database, const TCONDETAIL& con, const std::string& finding) {
    const auto definition = database.definition.get();
    Db_Write_Log(database, "WD: con " + image(con.number) + ": timeout expired too many times, exiting");
    Write_Log({.name = definition->name(), .also_main = definition->parameters.DEBUG},
              "WD: Quillon exits for timeout in " + std::string(con.name) + " which occured" + finding);
    std::this_thread::sleep_for(std::chrono::milliseconds(200)); // the warning that explains this may still be queued
    os_services::Terminate_Self(enumeration::code(errortolog::ERROR_KIND::THREAD_CRASH));
}

void Watchdog_Check_Connection(TDBDETAIL& database, TCONDETAIL& con) {
    if (Seconds_Without_Sign(con) <= Watchdog_Period) {
        con.time_outs = 0;
        return;
    }
    const auto definition = database.definition.get();
    const std::int32_t count = ++con.time_outs;
    const std::string finding = image(count) + " times in " + Positions_Text(con);
    Db_Write_Log(database, "WD: con" + image(con.number) + ": timeout expired" + finding);
    systemalarms::Send_Alarm("Database " + std::string(definition->name()) + ", connection" + image(con.number) +
                                 ": watchdog timeout expired" + image(count) + " times",
                             false);
    if (const std::int32_t limit = definition->parameters.WDC; limit > 0 && count >= limit) end_process(database, con, finding);
}

// Returns for example "WD: 3 (2/1/0) cons:avail- 1,normal- 2, handles- 4,".
std::string summary(const std::vector<WatchedConnection>& connections) {
    constexpr std::array<std::string_view, 6> state_labels = {"init-", "avail-", "normal-", "live-", "die-", "zombie-"};
    std::array<std::int64_t, state_labels.size()> states{};
    std::array<std::int64_t, connection_kinds> kinds{};
    std::int64_t handles = 0;
    for (const WatchedConnection& connection : connections) {
        ++states[enumeration::code(connection.con->state.load())];
        ++kinds[static_cast<std::size_t>(connection.kind)];
        handles += connection.con->handles.count();
    }
    const auto of_kind = [&](ConnectionKind kind) { return number::decimal(kinds[static_cast<std::size_t>(kind)]); };
    std::string text = "WD:" + image(connections.size()) + " (" + of_kind(ConnectionKind::non_transactional) + "/" +
                       of_kind(ConnectionKind::transactional) + "/" + of_kind(ConnectionKind::browse) + ") cons:";
    const auto add = [&](std::string_view label, std::int64_t count) {
        if (count > 0) text += std::string(label) + image(count) + ",";
    };
    for (std::size_t state = 0; state < states.size(); ++state) add(state_labels[state], states[state]);
    add(" handles-", handles);
    return text;
}

void Watchdog_Check_Database(TDBDETAIL& database) {
    const std::vector<WatchedConnection> connections = Connections_Of(database);
    try {
        for (const WatchedConnection& connection : connections) Watchdog_Check_Connection(database, *connection.con);
    } catch (const std::exception&) {
        Db_Log_And_Alarm(database, "Watchdog Apply exception: ");
    }
    if (database.definition.get()->parameters.DEBUG && !connections.empty()) Db_Write_Log(database, summary(connections));
}

void watch() try {
    for (;;) {
        std::this_thread::sleep_for(watchdog_tick.load());
        Watchdog_Check();
        platform::return_free_memory(); // the heaps of workers that have ended would keep it
    }
} catch (const std::exception&) {
    Log_And_Alarm(no_database, "Watchdog Task exception: ");
}

} // namespace

void Watchdog_Check() {
    for (const auto& database : All_Databases()) Watchdog_Check_Database(*database);
    Watchdog_Check_Database(*Independent_Db());
}

void Start_Watchdog() { platform::Thread("watchdog", 64'000, watch); }

} // namespace utility
