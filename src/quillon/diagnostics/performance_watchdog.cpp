#include "quillon/diagnostics/performance_watchdog.h"

#include <algorithm>
#include <cstddef>
#include <exception>
#include <string>
#include <thread>

#include "console/hub/hub.h"
#include "console/monitors/database_trace.h"
#include "foundation/text/numbers/image.h"
#include "platform/thread.h"
#include "quillon/diagnostics/connections.h"
#include "quillon/reports/log.h"

namespace utility {

namespace {

using number::image;

// --- the thread

void trace(const std::string& text) {
    if (qln_trace::Performance_On()) cono::Put_Line("Performance watchdog: " + text, cono::Line_Kind::D);
}

void Perf_Check_Connection(TDBDETAIL& database, const TCONDETAIL& con, std::int32_t limit) {
    if (!con.busy) return; // check this first, because the last sign of life of an idle worker may be old
    const std::int64_t age = Seconds_Without_Sign(con);
    if (age <= limit) return;
    Db_Write_Log(database, "Performance WD: con" + image(con.number) + ": operation lasts" + image(age) + " sec in " +
                               Positions_Text(con));
}

void check_databases() {
    std::size_t checked_databases = 0, checked_connections = 0;
    for (const auto& database : All_Databases()) {
        const std::int32_t limit = database->execution_limit.seconds;
        if (limit == 0) continue;
        ++checked_databases;
        try {
            for (const WatchedConnection& connection : Connections_Of(*database)) {
                ++checked_connections;
                Perf_Check_Connection(*database, *connection.con, limit);
            }
        } catch (const std::exception&) {
            Db_Log_And_Alarm(*database, "Performance watchdog Apply exception: ");
        }
    }
    trace("checked" + image(checked_databases) + " databases," + image(checked_connections) + " connections");
}

void watch_performance() try {
    for (bool was_watching = false;;) {
        std::this_thread::sleep_for(performance_watchdog_tick.load());
        const bool is_watching = Has_Exec_Limit();
        if (is_watching != was_watching) {
            Listing_Line(is_watching ? "Performance watchdog: starting monitoring"
                                     : "Performance watchdog: going to sleep (no more databases to monitor)");
        }
        if (is_watching) {
            check_databases();
        } else {
            trace("doing nothing");
        }
        was_watching = is_watching;
    }
} catch (const std::exception&) {
    Log_And_Alarm(no_database, "Performance watchdog Task exception: ");
}

// --- the commands

bool set_limits(TDURATIONLIMIT TDBDETAIL::*which, const TSETWATCHDOG& wanted) {
    const auto matching = Matching_Databases(wanted.mask);
    for (const auto& database : matching) {
        Listing_Line("->Db " + std::string(database->definition.get()->name()) + image(Connections_Of(*database).size()) +
                     " cons");
        TDURATIONLIMIT& limit = (*database).*which;
        limit.only_outside_transactions = wanted.only_outside_transactions;
        limit.seconds = wanted.seconds;
    }
    if (matching.empty()) Listing_Line("No matching databases found.");
    return !matching.empty();
}

} // namespace

bool Start_Perf_Watchdog(const TSETWATCHDOG& limit) {
    static bool is_started = false;
    Listing_Line(listing_separator);
    const bool has_matched = set_limits(&TDBDETAIL::execution_limit, limit);
    if (!is_started && Has_Exec_Limit()) {
        Listing_Line("Starting performance watchdog task for database operations");
        platform::Thread("perfwdog", 64'000, watch_performance);
        is_started = true;
    }
    Listing_Line(listing_separator);
    return has_matched;
}

bool Set_Watchdog_Queue(const TSETWATCHDOG& limit) {
    Listing_Line(listing_separator);
    const bool has_matched = set_limits(&TDBDETAIL::total_limit, limit);
    Listing_Line(listing_separator);
    return has_matched;
}

bool Has_Exec_Limit() {
    return std::ranges::any_of(All_Databases(), [](const auto& database) { return database->execution_limit.seconds != 0; });
}

} // namespace utility
