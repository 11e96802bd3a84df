#include "quillon/diagnostics/connect_listing.h"

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "foundation/clocks/elapsed_time.h"
#include "foundation/text/numbers/image.h"
#include "quillon/diagnostics/connections.h"
#include "quillon/reports/handle_listing.h"
#include "quillon/reports/log.h"
#include "values/nrcalendar/pictures.h"

namespace utility {

namespace {

using number::image;

std::string state_text(const TCONDETAIL& con) {
    constexpr std::array<const char*, 6> labels = {"init  ,", "avail ,", "normal,", "live  ,", "die   ,", "zombie,"};
    return labels[enumeration::code(con.state.load())];
}

std::string kind_text(const WatchedConnection& connection) {
    if (connection.kind == ConnectionKind::transactional) return "transact" + image(connection.connect_id);
    return connection.kind == ConnectionKind::browse ? "non-transact browse" : "non-transact";
}

std::string status_text(const TCONDETAIL& con) {
    if (con.busy) return "busy (" + Positions_Text(con) + ")";
    const std::int64_t since = con.idle_since;
    if (since == 0) return " <idle time error>"; // its thread has not started yet
    return "idle " + nrcalendar::Interval_Image(rt_util::Seconds_Since(since), "ss.mss");
}

bool is_wanted(const WatchedConnection& connection, std::int32_t wanted) {
    const std::int32_t number = connection.con->number;
    return wanted == 0 || wanted == number || wanted == -number || wanted == connection.connect_id;
}

void Show_Connect_Db(TDBDETAIL& database, std::int32_t wanted, bool is_detailed) {
    const std::string lead = "->Db " + std::string(database.definition.get()->name());
    const std::vector<WatchedConnection> connections = Connections_Of(database);
    Listing_Line(lead + image(connections.size()) + " cons");
    for (const WatchedConnection& connection : connections) {
        if (!is_wanted(connection, wanted)) continue;
        const TCONDETAIL& con = *connection.con;
        Listing_Line(lead + " " + std::string(con.name) + state_text(con) + image(con.handles.count()) + " handles, " +
                     kind_text(connection) + ", " + status_text(con));
        if (is_detailed) Show_Handles_Of(con);
    }
}

} // namespace

bool Show_Connect(std::string_view databases_wanted, std::int32_t connection, bool is_detailed) {
    const auto chosen = Choose_Databases(databases_wanted, "handles in");
    Listing_Line(listing_separator);
    for (const auto& database : chosen) Show_Connect_Db(*database, connection, is_detailed);
    if (chosen.empty()) Listing_Line("No matching connects found.");
    Listing_Line(listing_separator);
    return !chosen.empty();
}

} // namespace utility
