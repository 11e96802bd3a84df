#include "quillon/tables/own_connection.h"

#include <string>
#include <utility>

#include "quillon/nrstruct_sql/diagnostics.h"
#include "quillon/nrstruct_sql/direct.h"
#include "quillon/nrstruct_sql/login.h"
#include "quillon/reports/log.h"

namespace utility {

namespace {

// The statement that limits how long the session waits for a lock. SQLite needs none, because its driver has a limit.
std::string lock_limit(sql_text::Dialect dialect) {
    using enum sql_text::Dialect;
    const std::string seconds = std::to_string(longest_lock_wait.load().count());
    switch (dialect) {
    case postgresql: return "SET lock_timeout = '" + seconds + "s'";
    case mariadb: // the first one applies to tables, the second one to rows
        return "SET lock_wait_timeout = " + seconds + ", innodb_lock_wait_timeout = " + seconds;
    default: return {};
    }
}

} // namespace

OwnConnection::OwnConnection(TDBDETAIL& its_database, std::string_view session, std::string purpose)
    : database(its_database), definition(database.definition.get()), purpose_(std::move(purpose)) {
    con.log = &database.log;
    con.name = krvu::sbutf8::BOUNDED_80(std::string(session) + std::string(definition->connection.data_source));
    Take_Settings(con, *definition);
}

OwnConnection::~OwnConnection() {
    if (!Is_Not_Open(con)) CloseDatabase(con, false, caller());
}

bool OwnConnection::open() {
    const sqlrec32::TDBCONNECTDATA& login = definition->connection;
    if (!OpenDatabase(login.data_source, con, login.user_name, login.password, purpose_, false)) return false;
    const std::string limit = lock_limit(con.driver.dialect);
    if (!limit.empty()) ExecDirect(limit, con, {});
    return !Is_Not_Open(con);
}

bool OwnConnection::repair(const nrstruct_sql::Statement& failed) {
    Handle_Stmt_Error(con, failed, caller());
    if (was_broken_) return false;
    if (!IsConnectionBroken(con)) {
        Log_Request_Error(con, "Connection not broken.");
        return false;
    }
    Log_Request_Error(con, "Broken connection detected, reopening ..");
    was_broken_ = true;
    CloseDatabase(con, true);
    const bool is_open = open();
    Log_Request_Error(con, is_open ? "success!" : "failure!", ConsoleFile::debug);
    return is_open;
}

} // namespace utility
