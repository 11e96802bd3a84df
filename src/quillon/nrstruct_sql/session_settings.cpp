#include "quillon/nrstruct_sql/session_settings.h"

#include <optional>
#include <string>
#include <utility>

#include "quillon/nrstruct_sql/statement.h"

namespace nrstruct_sql {

namespace {

// What is wrong with the settings: the sum of these numbers.
constexpr std::int64_t other_utf8 = 1, other_character_set = 2, autocommit = 4;

// Returns a query whose first column is that sum. On PostgreSQL, the query itself restores the settings.
std::string question(const DriverFacts& driver) {
    if (driver.dialect == Dialect::postgresql)
        return "SELECT CASE pg_catalog.current_setting('client_encoding') WHEN 'UTF8' THEN 0 ELSE 2 END, "
               "pg_catalog.set_config('client_encoding', 'UTF8', FALSE), pg_catalog.set_config('datestyle', 'ISO', FALSE)";
    const std::string mode = "SELECT 4 * @@autocommit", &name = driver.character_set;
    if (name.empty()) return mode; // MySQL's own driver does not report it
    const std::string used =
        "CONCAT(@@character_set_client, @@character_set_connection, COALESCE(@@character_set_results, ''))";
    return mode + " + IF(" + used + " = '" + name + name + name + "', 0, IF(" + used + " RLIKE '^(utf8(mb.)?){3}$', 1, 2))";
}

// Returns the statement that restores the settings of MariaDB. It is not SET NAMES, because the driver refuses that one.
std::string restoring_statement(const DriverFacts& driver) {
    std::string sql = "SET autocommit = 0";
    for (const char* const variable : {"character_set_client", "character_set_connection", "character_set_results"}) {
        if (!driver.character_set.empty()) sql += ", " + std::string(variable) + " = " + driver.character_set;
    }
    return sql;
}

// Returns no value if there is no answer.
std::optional<std::int64_t> ask_what_is_wrong(TDBCONNECTION& connection) {
    Statement statement;
    std::int64_t answer = 0;
    const bool is_answered = MyAllocStmt(connection, statement) == SQL_SUCCESS &&
                             SQL_SUCCEEDED(statement.execute(SqlText(question(connection.driver)))) &&
                             Fetch_Integer(connection, statement, answer) == SQL_SUCCESS;
    return is_answered ? std::optional(answer) : std::nullopt;
}

// Whether the driver knows that the session is in the server's autocommit mode. The server is not asked.
bool is_in_autocommit(const TDBCONNECTION& connection) {
    return connection.driver.follows_autocommit &&
           number_of(connection, SQL_ATTR_AUTOCOMMIT, SQL_AUTOCOMMIT_OFF) != SQL_AUTOCOMMIT_OFF;
}

} // namespace

bool restore_settings(TDBCONNECTION& connection) {
    if (Is_Not_Open(connection) || connection.is_unusable) return true;
    if (!connection.settings_changed && !is_in_autocommit(connection)) return true;

    const bool had_work = connection.transaction.has_work;
    const std::optional<std::int64_t> answer = ask_what_is_wrong(connection);
    bool is_restored = answer.has_value();
    if (connection.driver.dialect == Dialect::postgresql) {
        connection.transaction.has_restored_settings = true;
    } else if (answer != 0) { // MariaDB refuses the question if there are too many prepared statements, but not this statement
        Statement statement;
        is_restored = MyAllocStmt(connection, statement) == SQL_SUCCESS &&
                      SQL_SUCCEEDED(statement.execute(SqlText(restoring_statement(connection.driver))));
        if (answer.value_or(0) & autocommit && connection.transaction.before_call)
            connection.transaction.before_call->has_switched = true;
    }
    if (!is_restored) connection.broken = connection.is_unusable = true;
    connection.transaction.has_work = had_work; // this was no work of the client
    connection.settings_changed = false;        // these statements name the settings, too
    return !(answer.value_or(0) & other_character_set);
}

} // namespace nrstruct_sql
