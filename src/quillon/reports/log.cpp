#include "quillon/reports/log.h"

#include <optional>
#include <string>

#include "console/hub/hub.h"
#include "foundation/text/numbers/image.h"
#include "process/diagnostics/assertions.h"
#include "process/texts/text_fields.h"
#include "quillon/reports/system_alarms.h"

namespace utility {

void Write_Log(const LogPlace& place, std::string_view text, ConsoleFile file) {
    std::string line(text);
    if (!place.name.empty()) line = "Db " + std::string(place.name) + " " + line;
    if (file == ConsoleFile::debug) {
        cono::Put_Debug(line);
    } else {
        cono::Put_Line(line, cono::Line_Kind::D);
    }
    if (place.log && place.log->Enabled()) return textlog::Put_Line(*place.log, text, true, place.also_main);
    textlog::Put_Line(textlog::Default_Log(), line, true, place.also_main);
}

void Db_Write_Log(TDBDETAIL& database, std::string_view text, ConsoleFile file) {
    const auto definition = database.definition.get();
    Write_Log({.log = &database.log, .name = definition->name(), .also_main = definition->parameters.DEBUG}, text, file);
}

void Log_Request_Error(const nrstruct_sql::TDBCONNECTION& connection, std::string_view text, ConsoleFile file) {
    Write_Log({.log = connection.log, .name = connection.label, .also_main = connection.debug},
              std::string(connection.name) + std::string(text), file);
}

std::string Database_Heading(const TDBDETAIL& database) {
    const auto definition = database.definition.get();
    return std::string(definition->name()) + " (" + std::string(definition->connection.data_source) + ")";
}

std::vector<std::shared_ptr<TDBDETAIL>> Choose_Databases(std::string_view wanted, std::string_view shown) {
    const std::optional<std::uint32_t> id = strutils::Parse_Unsigned(wanted);
    if (!id) return Matching_Databases(wanted);
    if (const auto database = Lookup_Locked(*id)) {
        Listing_Line("Showing " + std::string(shown) + " database " + Database_Heading(*database));
        return {database};
    }
    Listing_Line("Database with HOBJ" + number::image(*id) + " not found!");
    return {};
}

void Log_And_Alarm(const LogPlace& place, std::string_view text) {
    const std::string report = std::string(text) + assertutils::information(assertutils::occurrence());
    Write_Log(place, report);
    systemalarms::Send_Alarm(report, true);
}

void Db_Log_And_Alarm(TDBDETAIL& database, std::string_view text) {
    const auto definition = database.definition.get();
    Log_And_Alarm({.log = &database.log, .name = definition->name(), .also_main = definition->parameters.DEBUG}, text);
}

void Check_Free_Connection_Flags(std::string_view place, bool for_browser, TCONDETAIL& con) {
    const auto set_right = [&](std::atomic<bool>& mark, std::string_view name, bool right) {
        if (mark.exchange(right) == right) return;
        const std::string_view wrong = right ? "=False!" : "=True!";
        Db_Write_Log(*con.database,
                     std::string(con.name) + " " + std::string(place) + " " + std::string(name) + std::string(wrong));
    };
    set_right(con.Task_NTC, "Task_NTC", true); // with it, the connection's thread commits by itself
    set_right(con.IsBrowseConn, "IsBrowseConn", for_browser);
}

} // namespace utility
