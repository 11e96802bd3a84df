#include "quillon/diagnostics/connections.h"

#include <cmath>

#include "foundation/clocks/elapsed_time.h"
#include "quillon/state/worker_position.h"

namespace utility {

namespace {

ConnectionKind kind_of(const TCONDETAIL& con) {
    if (!con.Task_NTC) return ConnectionKind::transactional;
    return con.IsBrowseConn ? ConnectionKind::browse : ConnectionKind::non_transactional;
}

} // namespace

std::vector<WatchedConnection> Connections_Of(TDBDETAIL& database) {
    std::vector<WatchedConnection> all;
    const synchro::Guard guard(database.lock);
    database.connects.Iterate([&](const CLOGCONNECT& element) {
        all.push_back({element.Det, element.connect_id, kind_of(*element.Det)});
    });
    return all;
}

std::string Positions_Text(const TCONDETAIL& con) {
    return Worker_Position_Image(con.utility_position) + "/" + nrstruct_sql::Image(con.position);
}

std::int64_t Seconds_Without_Sign(const TCONDETAIL& con) {
    // Keep this order. Otherwise, if this thread is interrupted between the two reads, the sign of life would seem older than
    // it is.
    const std::int64_t now = rt_util::Now();
    if (con.is_waiting) return 0;
    const std::int64_t last_alive = con.last_alive;
    return last_alive == 0 || last_alive > now ? 0 : std::llround(static_cast<double>(now - last_alive) / 1e9);
}

} // namespace utility
