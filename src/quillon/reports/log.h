// Diagnostic lines about the work on databases. Which function to call depends on who should read the line, and on what it is
// about.
//
// For an operator, on the console and in the error file of the text log:
//     Log_Request_Error   about a connection; call it on the connection's own thread
//     Db_Write_Log        about a database
//     Write_Log           about anything else; `LogPlace` says which text log gets the line
//
// For somebody who studies the text log, only in its main file (quillon/state/db_log.h):
//     Db_Log, Db_Log_Database, Db_Log_Named   always, about a connection or a database
//     Db_Trace                                about a connection, while the database's parameter `DEBUG` is on
//
// The text log is the database's own, if it has one. Otherwise it is that of the process, where the line begins with "Db " and
// the database's name.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "console/monitors/text_log.h"
#include "quillon/state/databases.h"
#include "quillon/state/worker_record.h"

namespace utility {

struct LogPlace {
    textlog::CTEXTLOG* log = nullptr; // the database's own; if null or closed, the line goes to that of the process
    std::string_view name = {};       // of the database; empty when the line is about the whole process
    bool also_main = true;            // the line also goes to the log's main file, where the traces are
};

// For threads that work for all databases.
inline constexpr LogPlace no_database{.name = "---"};

enum class ConsoleFile : bool { log, debug };

void Write_Log(const LogPlace& place, std::string_view text, ConsoleFile file = ConsoleFile::log);

void Db_Write_Log(TDBDETAIL& database, std::string_view text, ConsoleFile file = ConsoleFile::log);

// The line begins with the connection's name.
void Log_Request_Error(const nrstruct_sql::TDBCONNECTION& connection, std::string_view text,
                       ConsoleFile file = ConsoleFile::log);

// Writes a line of a listing that an operator has asked for.
inline void Listing_Line(std::string_view text) { Write_Log({}, text); }
inline constexpr std::string_view listing_separator = "===================================================================";
// The database's name and data source: "PLANT (data source)".
std::string Database_Heading(const TDBDETAIL& database);
// Chooses the databases for a listing, by a pattern or by an id. For an id, writes a line that tells which database it is:
// "Showing handles in database PLANT (data source)", where `shown` is "handles in".
std::vector<std::shared_ptr<TDBDETAIL>> Choose_Databases(std::string_view wanted, std::string_view shown);

// Write the text, and the exception that is being handled, to the log, and send both as a system alarm.
void Log_And_Alarm(const LogPlace& place, std::string_view text);
void Db_Log_And_Alarm(TDBDETAIL& database, std::string_view text);

// Call this, with the database's lock held, before a connection is handed out for work outside of database transactions. It
// corrects the connection's flags if they do not fit that work, and logs each correction. `place` says in the log where the
// connection was chosen: "(Z0)".
void Check_Free_Connection_Flags(std::string_view place, bool for_browser, TCONDETAIL& con);

} // namespace utility
