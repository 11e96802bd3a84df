// The diagnostic lines of the database core. Each goes to the console and, as an error line, to a text log: the database's own
// or, behind "Db " and the database's name, that of the process.
#pragma once

#include <string>
#include <string_view>

#include "console/monitors/text_log.h"
#include "quillon/state/databases.h"
#include "quillon/state/worker_record.h"

namespace utility {

struct LogPlace {
    textlog::CTEXTLOG* log = nullptr; // null or closed: that of the process
    std::string_view name = {};       // of the database; empty: the line concerns the whole process
    bool also_main = true;            // also to the log's main file, where the traces are
};

// Of a thread that works for all databases.
inline constexpr LogPlace no_database{.name = "---"};

enum class ConsoleFile : bool { log, debug };

void Write_Log(const LogPlace& place, std::string_view text, ConsoleFile file = ConsoleFile::log);

void Db_Write_Log(TDBDETAIL& database, std::string_view text, ConsoleFile file = ConsoleFile::log);

// About a connection, behind its name; on its own thread.
void Log_Request_Error(const nrstruct_sql::TDBCONNECTION& connection, std::string_view text,
                       ConsoleFile file = ConsoleFile::log);

// Of a listing that an operator has asked for.
inline void Listing_Line(std::string_view text) { Write_Log({}, text); }
inline constexpr std::string_view listing_separator = "===================================================================";
// "PLANT (data source)"
std::string Database_Heading(const TDBDETAIL& database);

// The text and the exception that is being handled, also as a system alarm.
void Log_And_Alarm(const LogPlace& place, std::string_view text);
void Db_Log_And_Alarm(TDBDETAIL& database, std::string_view text);

// Before a connection is handed out for work outside database transactions: its marks must fit that work. Wrong ones are logged
// and set right. Under the database's lock; `place` names the place of the choice: "(Z0)".
void Check_Free_Connection_Flags(std::string_view place, bool for_browser, TCONDETAIL& worker);

} // namespace utility
