// Lines about the work on databases that only go to the text log. quillon/reports/log.h says when to call which function.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "console/monitors/database_trace.h"
#include "console/monitors/text_log.h"
#include "quillon/nrstruct_sql/connection.h"
#include "quillon/state/databases.h"
#include "quillon/state/worker_record.h"

namespace utility {

void Db_Log_Named(textlog::CTEXTLOG* log, std::string_view database, std::string_view text); // the log may be null
void Db_Log_Database(TDBDETAIL& database, std::string_view text);
void Db_Log(const nrstruct_sql::TDBCONNECTION& connection, std::string_view text);

// Writes a line that begins with the connection's name, while the database's parameter `DEBUG` is on. Call it on the
// connection's own thread, with a text or with a function that makes the text.
template <qln_trace::TextOrMaker Text>
void Db_Trace(const nrstruct_sql::TDBCONNECTION& connection, const Text& text) {
    if (!connection.debug) return;
    std::string line(connection.name);
    if constexpr (std::convertible_to<Text, std::string_view>) {
        line += std::string_view(text);
    } else {
        line += text();
    }
    Db_Log(connection, line);
}

// Writes that the connection's queue has grown longer than it should.
void Performance_Warning(TDBDETAIL* database, const TCONDETAIL& con, std::int32_t waiting); // the database may be null

} // namespace utility
