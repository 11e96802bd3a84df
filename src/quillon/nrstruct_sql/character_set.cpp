#include "quillon/nrstruct_sql/character_set.h"

#include <string>

#include "quillon/nrstruct_sql/direct.h"
#include "quillon/nrstruct_sql/statement.h"

namespace nrstruct_sql {

namespace {

constexpr std::int64_t same = 0, harmless = 1, harmful = 2;

// Returns a query whose result is one of these numbers.
std::string question(const DriverFacts& driver) {
    if (driver.dialect == sql_text::Dialect::postgresql)
        return "SELECT CASE pg_catalog.current_setting('client_encoding') WHEN 'UTF8' THEN 0 ELSE 2 END";
    const std::string used =
        "CONCAT(@@character_set_client, @@character_set_connection, COALESCE(@@character_set_results, ''))";
    const std::string& name = driver.character_set;
    return "SELECT IF(" + used + " = '" + name + name + name + "', 0, IF(" + used + " RLIKE '^(utf8(mb.)?){3}$', 1, 2))";
}

std::int64_t used_by(TDBCONNECTION& connection) {
    Statement statement;
    std::int64_t answer = harmful;
    if (MyAllocStmt(connection, statement) == SQL_SUCCESS &&
        SQL_SUCCEEDED(statement.execute(SqlText(question(connection.driver)))))
        Fetch_Integer(connection, statement, answer);
    return answer;
}

} // namespace

bool restore_character_set(TDBCONNECTION& connection) {
    const std::int64_t used = used_by(connection);
    if (used == same) return true;
    const bool is_postgresql = connection.driver.dialect == sql_text::Dialect::postgresql;
    const std::string command = is_postgresql ? "SET client_encoding = " : "SET NAMES ";
    if (!Exec_Direct_Once(connection, command + connection.driver.character_set)) connection.is_unusable = true;
    return used == harmless;
}

} // namespace nrstruct_sql
