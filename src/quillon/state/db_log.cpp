#include "quillon/state/db_log.h"

#include "foundation/text/numbers/image.h"

namespace utility {

namespace {

void put(textlog::CTEXTLOG& log, std::string_view text) { textlog::Put_Line(log, text, false, false); }

} // namespace

void Db_Log_Named(textlog::CTEXTLOG* log, std::string_view database, std::string_view text) {
    if (log && log->Enabled()) return put(*log, text);
    put(textlog::Default_Log(), "Db " + std::string(database) + " " + std::string(text));
}

void Db_Log_Database(TDBDETAIL& database, std::string_view text) {
    Db_Log_Named(&database.log, database.definition.get()->name(), text);
}

void Db_Log(const nrstruct_sql::TDBCONNECTION& connection, std::string_view text) {
    Db_Log_Named(connection.log, connection.label, text);
}

void Performance_Warning(TDBDETAIL* database, const TCONDETAIL& con, std::int32_t waiting) {
    const std::string text = std::string(con.name) + "performance warning:" + number::image(waiting) + " requests";
    if (database && database->log.Enabled()) return put(database->log, text);
    put(textlog::Default_Log(), text + " (unknown database!)");
}

} // namespace utility
