#include "quillon/nrstruct_sql/connection.h"

#include <algorithm>
#include <clocale>
#include <cstdlib>
#include <mutex>
#include <set>
#include <utility>

#include "base/checked.h"
#include "console/monitors/database_trace.h"
#include "foundation/text/letters/case_map.h"
#include "foundation/text/letters/utf8.h"
#include "foundation/text/letters/utf8_search.h"
#include "process/arguments/arguments.h"
#include "process/os/environment.h"
#include "process/threads/last_sql_error.h"
#include "quillon/nrstruct_sql/diagnostics.h"
#include "quillon/nrstruct_sql/direct.h"
#include "quillon/nrstruct_sql/odbc2_calls.h"
#include "quillon/nrstruct_sql/session_settings.h"
#include "quillon/nrstruct_sql/statement.h"

namespace nrstruct_sql {

namespace {

using sql_3x::utils::SQLTransact;

// --- closing

// If a session is out of step, its driver may take the rest of an earlier answer for the answer to the next request.
bool may_be_asked(const TDBCONNECTION& connection) { return !connection.is_unusable || !connection.driver.gets_out_of_step; }

// Returns true if the database had ended the transaction: only then can a new one begin. The driver takes the new one for the
// old one, which it believes to be open.
bool begin_if_ended(TDBCONNECTION& connection) {
    Statement statement;
    return connection.driver.ends_transactions_unasked && statement.allocate(connection) == SQL_SUCCESS &&
           SQL_SUCCEEDED(statement.execute(SqlText("BEGIN")));
}

// The server rolls back by itself when the session ends. Nothing is sent before that, because nobody would answer if the
// server's host has failed; PostgreSQL's driver even asks the server when a statement is freed. Some drivers refuse to
// disconnect while a statement or a transaction is open. The session would then keep its locks.
SQLRETURN disconnect(TDBCONNECTION& connection) {
    SQLRETURN result = SQLDisconnect(connection.handle);
    if (!SQL_SUCCEEDED(result)) {
        const auto roll_back = [&] { return SQLTransact(connection.environment, connection.handle, SQL_ROLLBACK); };
        if (may_be_asked(connection) && !SQL_SUCCEEDED(roll_back()) && begin_if_ended(connection)) roll_back();
        while (!connection.statements.empty()) connection.statements.back()->free();
        result = SQLDisconnect(connection.handle);
    }
    while (!connection.statements.empty()) connection.statements.back()->forget();
    return result;
}

void forget_handles(TDBCONNECTION& connection) {
    connection.environment = nullptr;
    connection.handle = nullptr;
    connection.connected = false;
    connection.transaction = {};
    connection.settings_changed = false;
    connection.is_unusable = false;
}

void disconnect_silently(TDBCONNECTION& connection) {
    if (connection.connected) disconnect(connection);
    if (connection.handle) SQLFreeHandle(SQL_HANDLE_DBC, connection.handle);
    if (connection.environment) SQLFreeHandle(SQL_HANDLE_ENV, connection.environment);
    forget_handles(connection);
}

// --- opening

// Makes the call with the position code of this step, and then sets the code of the next step.
template <class Call>
SQLRETURN in_step(TDBCONNECTION& connection, int step, Call&& call) {
    connection.position = D_OPENDATABASE(step);
    const SQLRETURN result = call();
    connection.position = D_OPENDATABASE(step + 1);
    return result;
}

// Call this after a failure. The connection handle may be null. `step` is the first of three position codes.
void free_handles(TDBCONNECTION& connection, int step) {
    connection.position = D_OPENDATABASE(step);
    if (connection.handle) SQLFreeHandle(SQL_HANDLE_DBC, connection.handle);
    connection.position = D_OPENDATABASE(step + 1);
    if (connection.environment) SQLFreeHandle(SQL_HANDLE_ENV, connection.environment);
    connection.position = D_OPENDATABASE(step + 2);
    forget_handles(connection);
}

SQLRETURN allocate(SQLSMALLINT type, SQLHANDLE parent, SQLHANDLE& handle) {
    const SQLRETURN result = SQLAllocHandle(type, parent, &handle);
    if (!SQL_SUCCEEDED(result)) handle = nullptr;
    return result;
}

// The driver manager, and the library with which drivers read their data sources, store the location of their files when they
// are used for the first time. They do this without a lock, so one thread does it for all others.
void find_odbc_files() {
    SQLHANDLE environment = nullptr;
    if (SQL_SUCCEEDED(allocate(SQL_HANDLE_ENV, nullptr, environment))) SQLFreeHandle(SQL_HANDLE_ENV, environment);
    char value[8];
    SQLGetPrivateProfileString("ODBC", "Trace", "", value, sizeof value, "odbcinst.ini");
}

bool allocate_handles(TDBCONNECTION& connection, const std::string& data_source) {
    static std::once_flag first_use;
    std::call_once(first_use, find_odbc_files);
    const auto allocate_environment = [&] { return allocate(SQL_HANDLE_ENV, nullptr, connection.environment); };
    const auto allocate_connection = [&] { return allocate(SQL_HANDLE_DBC, connection.environment, connection.handle); };
    const auto set_version = [&] {
        return SQLSetEnvAttr(connection.environment, SQL_ATTR_ODBC_VERSION, reinterpret_cast<SQLPOINTER>(SQL_OV_ODBC3), 0);
    };
    if (in_step(connection, 0, allocate_environment) != SQL_SUCCESS) {
        connection.last_error = "[OpenDatabase] SqlAllocEnv, DSN=" + data_source;
    } else if (set_version() != SQL_SUCCESS) {
        connection.last_error = "[OpenDatabase] SQLSetEnvAttr, ODBC VERSION";
    } else if (in_step(connection, 2, allocate_connection) != SQL_SUCCESS) {
        connection.last_error = "[OpenDatabase] SqlAllocConnect, DSN=" + data_source;
    } else {
        return true;
    }
    free_handles(connection, 24);
    return false;
}

SQLRETURN set_attribute(const TDBCONNECTION& connection, SQLINTEGER attribute, SQLULEN value) {
    return SQLSetConnectAttr(connection.handle, attribute, reinterpret_cast<SQLPOINTER>(value), 0);
}

SQLRETURN log_in(const TDBCONNECTION& connection, std::string_view data_source, std::string_view user,
                 std::string_view password) try {
    WideText texts[] = {WideText(data_source), WideText(user), WideText(password)};
    // Pass the real length: with SQL_NTS, the driver manager reads beyond the end of a text that it converts for a driver
    // without wide functions.
    const auto length = [](const WideText& text) { return checked::to<SQLSMALLINT>(text.length()); };
    // Some drivers take the user and the password from the data source only if the pointer is null, but not if the text is
    // empty.
    const auto data = [](WideText& text) { return text.length() == 0 ? nullptr : text.data(); };
    return SQLConnectW(connection.handle, texts[0].data(), length(texts[0]), data(texts[1]), length(texts[1]), data(texts[2]),
                       length(texts[2]));
} catch (const errors::Failure&) {
    return SQL_ERROR; // invalid UTF-8 or far too long: this cannot be a data source, user or password
}

template <std::size_t longest>
std::string setting_of(const std::string& data_source, const char* key) {
    char value[longest] = {};
    const char* const section = data_source.empty() ? "DEFAULT" : data_source.c_str(); // the default of the driver manager
    SQLGetPrivateProfileString(section, key, "", value, sizeof value, "odbc.ini");
    return value;
}

// Returns the setting in the data source that prevents transactions, or an empty text. With it, SQLite's driver commits every
// statement immediately, and MariaDB's driver reconnects after a lost session without an error, which loses the transaction.
// The values are interpreted as these drivers do it.
std::string setting_against_transactions(const std::string& data_source) {
    const auto value_of = [&](const char* key) { return setting_of<64>(data_source, key); };
    const auto number_of = [&](const char* key) { return std::strtoul(value_of(key).c_str(), nullptr, 10); };
    constexpr unsigned long reconnects = 4'194'304;
    if (value_of("NoTXN").find_first_of("123456789YyTt") == 0) return "NoTXN";
    if (!value_of("AUTO_RECONNECT").empty()) return number_of("AUTO_RECONNECT") != 0 ? "AUTO_RECONNECT" : "";
    for (const char* const key : {"OPTION", "OPTIONS"}) {
        if (number_of(key) & reconnects) return key + std::string(" with 4194304");
    }
    return {};
}

// Returns the reason why a login is not possible; empty if there is none. Call this before anything converts the password,
// because the report about an invalid text shows its bytes.
std::string obstacle_to_login(const std::string& data_source, std::string_view password) {
    if (!krvu::sfutf8::Is_Valid(password)) return "The password is no valid text.";
    const std::string setting = setting_against_transactions(data_source);
    return setting.empty() ? setting
                           : "With the setting " + setting + ", the data source " + data_source + " keeps no transactions.";
}

void report_obstacle(const TDBCONNECTION& connection, const std::string& obstacle, std::string_view operation) {
    threadvalue::SQLERROR_ATTRIBUTE = 1;
    threadvalue_errormsg::SQLERROR_ATTRIBUTE = obstacle;
    ErrorReport(connection, obstacle, operation, {});
}

// If a step after the login fails, the failure is reported, but the connection stays open.
void check_set_up(TDBCONNECTION& connection, SQLRETURN result, std::string_view text) {
    if (result == SQL_ERROR) Handle_Error(connection, {}, text, {});
}

void set_modes(TDBCONNECTION& connection) {
    const auto set = [&](int step, SQLINTEGER attribute, SQLULEN value, const char* name) {
        const SQLRETURN result = in_step(connection, step, [&] { return set_attribute(connection, attribute, value); });
        check_set_up(connection, result, std::string("Error in SQLSetConnectAttr ") + name);
    };
    set(11, SQL_ATTR_AUTOCOMMIT, SQL_AUTOCOMMIT_OFF, "SQL_AUTOCOMMIT_OFF");
    if (arguments::Read_Only_Databases) {
        set(13, SQL_ATTR_ACCESS_MODE, SQL_MODE_READ_ONLY, "SQL_MODE_READ_ONLY");
    } else {
        set(15, SQL_ATTR_ACCESS_MODE, SQL_MODE_READ_WRITE, "SQL_MODE_READ_WRITE");
    }
}

SQLRETURN read_text(const TDBCONNECTION& connection, SQLUSMALLINT information, std::string& text) {
    SQLWCHAR units[128] = {};
    SQLSMALLINT bytes = 0; // of the whole text, even if it was cut
    const SQLRETURN result = SQLGetInfoW(connection.handle, information, units, sizeof units, &bytes);
    text = utf8(units, std::min(static_cast<std::size_t>(std::max<SQLSMALLINT>(bytes, 0)) / sizeof *units, std::size(units)));
    return result;
}

// With the setting UseDeclareFetch, PostgreSQL's driver leaves the rows of a result on the server. If it then loses the
// session, it crashes the process. So this function switches the setting off.
void keep_results_in_driver(TDBCONNECTION& connection) {
    constexpr SQLINTEGER use_declare_fetch = 65539; // one of the driver's own attributes
    std::string driver;
    SQLULEN is_used = 0;
    read_text(connection, SQL_DRIVER_NAME, driver);
    if (driver.find("psqlodbc") == std::string::npos) return;
    SQLGetConnectAttr(connection.handle, use_declare_fetch, &is_used, 0, nullptr);
    if (is_used == 0) return;
    check_set_up(connection, set_attribute(connection, use_declare_fetch, 0), "Error in SQLSetConnectAttr UseDeclareFetch");

    static std::mutex lock;
    static std::set<std::string> warned;
    const std::string name(connection.data_source);
    const bool is_first = [&] {
        const std::scoped_lock guard(lock);
        return warned.insert(name).second;
    }();
    if (is_first) qln_trace::Warning(connection.log, "Data source " + name + ": the setting UseDeclareFetch is not used");
}

// If the driver does not report a property, the most common value is assumed.
DriverDescription describe_driver(const TDBCONNECTION& connection) {
    const auto number = [&](SQLUSMALLINT information, auto otherwise) {
        SQLGetInfoW(connection.handle, information, &otherwise, sizeof otherwise, nullptr);
        return otherwise;
    };
    DriverDescription driver;
    driver.kind = connection.kind;
    read_text(connection, SQL_DRIVER_NAME, driver.file_name);
    read_text(connection, SQL_COLLATION_SEQ, driver.collation);
    driver.has_schemas = number(SQL_SCHEMA_USAGE, SQLUINTEGER{SQL_SU_DML_STATEMENTS}) != 0;
    driver.has_catalogues = number(SQL_CATALOG_USAGE, SQLUINTEGER{0}) != 0;
    driver.rollback_keeps_cursors = number(SQL_CURSOR_ROLLBACK_BEHAVIOR, connection.cursor_commit_behavior) == SQL_CB_PRESERVE;
    return driver;
}

void read_cursor_attributes(TDBCONNECTION& connection) {
    const auto read = [&](int step, SQLUSMALLINT information, auto& field) {
        connection.position = D_OPENDATABASE(step);
        SQLGetInfoW(connection.handle, information, &field, sizeof field, nullptr);
    };
    read(17, SQL_DYNAMIC_CURSOR_ATTRIBUTES1, connection.dynamic_cursor_attributes_1);
    read(18, SQL_DYNAMIC_CURSOR_ATTRIBUTES2, connection.dynamic_cursor_attributes_2);
    read(19, SQL_FETCH_DIRECTION, connection.fetch_directions);
    read(20, SQL_CURSOR_COMMIT_BEHAVIOR, connection.cursor_commit_behavior);
}

void read_quote_character(TDBCONNECTION& connection) {
    SQLWCHAR quote[20] = {};
    SQLSMALLINT bytes = 0;
    const auto read = [&] { return SQLGetInfoW(connection.handle, SQL_IDENTIFIER_QUOTE_CHAR, quote, sizeof quote, &bytes); };
    if (in_step(connection, 21, read) == SQL_SUCCESS && bytes > 0) connection.quote_character = quote[0];
}

constexpr std::size_t longest_path = 4096; // that the operating system allows

// Call this before the login. If the file is replaced meanwhile, the connection may have the old one.
void note_file_to_open(TDBCONNECTION& connection, const std::string& data_source) {
    connection.file_path = setting_of<longest_path>(data_source, "Database");
    connection.file = platform::file_identity(connection.file_path);
}

// The login creates a file that does not exist.
void note_open_file(TDBCONNECTION& connection) {
    if (!connection.driver.keeps_replaced_file) return connection.file.reset();
    char path[longest_path] = {};
    SQLSMALLINT length = 0;
    SQLGetInfo(connection.handle, SQL_DATABASE_NAME, path, sizeof path, &length);
    if (connection.file && connection.file_path == path) return;
    connection.file_path = path;
    connection.file = platform::file_identity(path);
}

TDATABASEKIND kind_of(std::string_view dbms_name) {
    using enum TDATABASEKIND;
    static constexpr std::pair<std::string_view, TDATABASEKIND> parts[] = {{"Anywhere", SYBASE}, {"Informix", INFORMIX}};
    static constexpr std::pair<std::string_view, TDATABASEKIND> names[] = {
        {"ACCESS", MSACCESS},   {"Oracle", ORACLE},        {"Microsoft SQL Server", MSSQL},
        {"Firebird", FIREBIRD}, {"InterBase", FIREBIRDGM}, {"PARADOX", PARADOX},
        {"MySQL", MYSQL},       {"PostgreSQL", DB_PGSQL}};
    for (const auto& [part, kind] : parts) {
        if (dbms_name.find(part) != std::string_view::npos) return kind;
    }
    for (const auto& [name, kind] : names) {
        if (dbms_name == name) return kind;
    }
    return UNKNOWN;
}

std::string doubled(std::string_view text, std::string_view quote) {
    return krvu::sfutf8::Replace(text, quote, std::string(quote) + std::string(quote), true);
}

// Shows the name of this connection in Oracle's list of sessions.
void name_session(TDBCONNECTION& connection) {
    connection.position = D_OPENDATABASE(23);
    ExecDirect("CALL DBMS_SESSION.SET_IDENTIFIER('" + doubled(connection.name, "'") + "')", connection, {});
    connection.position = D_OPENDATABASE(24);
}

// The server tells the driver the session's isolation level only when it is set.
void tell_isolation_level(TDBCONNECTION& connection) {
    Exec_Direct_Once(connection, "SET SESSION tx_isolation = @@tx_isolation");
    Rollback(connection); // a client's transaction begins without any work
}

void learn_driver(TDBCONNECTION& connection) {
    std::string dbms_name;
    check_set_up(connection, read_text(connection, SQL_DBMS_NAME, dbms_name), "Error in GetSqlDriver");
    connection.kind = kind_of(dbms_name);
    if (connection.kind == TDATABASEKIND::DB_PGSQL) keep_results_in_driver(connection); // it changes the following answers
    read_cursor_attributes(connection);
    read_quote_character(connection);
    connection.driver = facts_of(describe_driver(connection));
    note_open_file(connection);
    trace_sql(connection, [&] {
        return "Database type is " + std::string(enumeration::image(connection.kind)) + ", driver: " + dbms_name;
    });
}

// --- identifiers

// Whether the name has the form "a"."b": each part is in quotes, and quotes within a part are doubled.
bool is_quoted(std::string_view name, std::string_view quote) {
    const auto take = [&](std::string_view text) {
        if (!name.starts_with(text)) return false;
        name.remove_prefix(text.size());
        return true;
    };
    do {
        if (!take(quote)) return false;
        do {
            const std::size_t next = name.find(quote);
            if (next == std::string_view::npos) return false;
            name.remove_prefix(next + quote.size());
        } while (take(quote));
    } while (take("."));
    return name.empty();
}

// --- probing

std::string probe_statement(const TDBCONNECTION& connection) {
    switch (connection.kind) {
    case TDATABASEKIND::SYBASE:
        return "SELECT * FROM " + QuoteIdentifier(connection, "SYS") + "." + QuoteIdentifier(connection, "DUMMY");
    case TDATABASEKIND::ORACLE: return "SELECT * FROM " + QuoteIdentifier(connection, "DUAL");
    default: return "SELECT 0";
    }
}

// Whether the server itself has refused the test statement, so the session is sound. PostgreSQL refuses every statement in a
// transaction that an error has aborted. MariaDB refuses it while all clients together have too many prepared statements.
bool has_server_refused(const Statement& refused) {
    constexpr std::int32_t too_many_prepared = 1461;
    const auto error = sql_3x::utils::Get_Error_Text(nullptr, nullptr, refused.handle());
    return error.text.starts_with("(25P02)") || error.code == too_many_prepared;
}

// Returns an empty text for the databases that need no such statement.
std::string_view keep_alive_statement(TDATABASEKIND kind) {
    switch (kind) {
    case TDATABASEKIND::SYBASE:
    case TDATABASEKIND::MSACCESS:
    case TDATABASEKIND::MSSQL:
    case TDATABASEKIND::MYSQL: return "SELECT 1";
    case TDATABASEKIND::ORACLE: return "SELECT 1 FROM DUAL";
    case TDATABASEKIND::FIREBIRD:
    case TDATABASEKIND::FIREBIRDGM: return "SELECT 1 FROM RDB$DATABASE";
    case TDATABASEKIND::INFORMIX: return "SELECT CURRENT FROM systables WHERE tabid=1";
    default: return {};
    }
}

// --- transactions

// Returns the reason why the transaction cannot be ended in this way; empty if there is none.
std::string_view obstacle_to(SQLSMALLINT completion, TDBCONNECTION& connection) {
    if (completion == SQL_ROLLBACK) return may_be_asked(connection) ? "" : "the connection is broken";
    if (is_dead(connection)) {
        connection.is_unusable = true;
        return has_replaced_file(connection) ? "the file of the database was replaced" : "the connection is dead";
    }
    if (connection.is_unusable) return "the connection is broken";
    return connection.transaction.is_void ? "the database has rolled the transaction back" : "";
}

// Call this after a rollback, also if it has only gone back to a savepoint.
void note_rollback(TDBCONNECTION& connection) {
    if (connection.transaction.has_restored_settings) connection.settings_changed = true;
}

// Call this after the end of a transaction. The next one finds the right settings, whatever becomes of it.
void begin_next(TDBCONNECTION& connection, SQLSMALLINT completion) {
    if (completion == SQL_ROLLBACK) note_rollback(connection);
    connection.transaction = {};
    restore_settings(connection);
    const bool must_commit = std::exchange(connection.transaction.has_restored_settings, false);
    if (must_commit && !SQL_SUCCEEDED(SQLTransact(connection.environment, connection.handle, SQL_COMMIT)))
        connection.broken = connection.is_unusable = true;
}

SQLRETURN roll_back(const TDBCONNECTION& connection) {
    return SQLTransact(connection.environment, connection.handle, SQL_ROLLBACK);
}

struct Ending {
    SQLRETURN result;
    sql_3x::utils::Diagnostics failure = {}; // if the driver has refused to end the transaction
};

Ending send_end(TDBCONNECTION& connection, SQLSMALLINT completion) {
    const auto ending = [&](SQLRETURN result, SQLHSTMT statement) {
        if (SQL_SUCCEEDED(result)) return Ending{result};
        return Ending{result, sql_3x::utils::Get_Error_Text(connection.environment, connection.handle, statement)};
    };
    const bool may_be_hidden = connection.driver.hides_failed_removals && connection.transaction.has_work;
    if (completion == SQL_ROLLBACK || !may_be_hidden)
        return ending(SQLTransact(connection.environment, connection.handle, completion), nullptr);

    Statement text;
    MyAllocStmt(connection, text); // with the timeout of the work, so that the driver sends no other one to the server
    Ending commit = ending(text.commit(), text.handle());
    if (!SQL_SUCCEEDED(commit.result) && !SQL_SUCCEEDED(roll_back(connection))) connection.is_unusable = true;
    return commit;
}

bool end_transaction(TDBCONNECTION& connection, SQLSMALLINT completion) {
    if (Is_Not_Open(connection)) return false;
    if (connection.transaction.rollback_pending) completion = SQL_ROLLBACK;
    const bool is_known = connection.is_unusable; // this failure is in the log already
    const auto report = [&](std::int32_t code, const std::string& reason) {
        connection.broken = true;
        const char* const what = completion == SQL_COMMIT ? "Commit failed: " : "Rollback failed: ";
        if (!is_known) qln_trace::Error(connection.log, std::string(connection.name) + what + reason, connection.debug);
        // For the answer. If the rollback follows another error, the answer tells that one.
        if (completion == SQL_ROLLBACK && !threadvalue_errormsg::SQLERROR_ATTRIBUTE.empty()) return;
        threadvalue::SQLERROR_ATTRIBUTE = code;
        threadvalue_errormsg::SQLERROR_ATTRIBUTE = reason;
    };
    if (const std::string_view obstacle = obstacle_to(completion, connection); !obstacle.empty()) {
        report(threadvalue::first_own_error, std::string(obstacle));
        const bool is_left = completion == SQL_COMMIT && connection.transaction.is_void;
        if (is_left) end_transaction(connection, SQL_ROLLBACK); // end what is left of it
        return false;
    }
    const auto [result, failure] = send_end(connection, completion);
    if (SQL_SUCCEEDED(result)) {
        begin_next(connection, completion);
        return result == SQL_SUCCESS;
    }
    // If the database had ended the transaction by itself, there was nothing to roll back.
    const bool had_ended = begin_if_ended(connection) && SQL_SUCCEEDED(roll_back(connection));
    if (had_ended && completion == SQL_ROLLBACK) {
        begin_next(connection, completion);
        return true;
    }
    report(failure.code, failure.text);
    if (completion == SQL_ROLLBACK) {
        connection.is_unusable = true;
        return false;
    }
    if (is_from_replica(failure)) connection.is_unusable = true;
    // A refused commit ends the transaction. The only exception is a busy SQLite, which keeps the transaction open.
    note_rollback(connection);
    if (!connection.driver.ends_transactions_unasked || had_ended) connection.transaction.has_work = false;
    return false;
}

// Asks the server a question to which the answer is 1 if the transaction is still open. No value without an answer.
std::optional<bool> is_still_open(TDBCONNECTION& connection, std::string_view question) {
    Statement statement;
    std::int64_t answer = 0;
    if (MyAllocStmt(connection, statement) != SQL_SUCCESS || !SQL_SUCCEEDED(statement.execute(SqlText(question))))
        return std::nullopt;
    while (statement.columns() == 0 && SQL_SUCCEEDED(SQLMoreResults(statement.handle()))) {
    }
    if (Fetch_Integer(connection, statement, answer) != SQL_SUCCESS) return std::nullopt;
    return answer == 1;
}

// If the driver has no open transaction, it sends a BEGIN together with this query, and the server gives both the same
// timestamp. The query uses VALUES because the driver never turns that into a cursor.
//
// Some errors leave the transaction open, but aborted: the server then refuses this query and all others, and the driver would
// even report a commit as successful. So the transaction is ended here, and the next statement begins a new one.
bool has_driver_rolled_back(TDBCONNECTION& connection, const std::string& before = {}) {
    if (!connection.driver.rolls_back_unasked) return false;
    std::optional<bool> is_open;
    if (connection.transaction.has_work) {
        is_open = is_still_open(
            connection,
            before + "VALUES (CAST(pg_catalog.transaction_timestamp() <> pg_catalog.statement_timestamp() AS INT))");
    }
    if (!is_open) SQLTransact(connection.environment, connection.handle, SQL_ROLLBACK);
    return connection.transaction.has_work && !is_open.value_or(false);
}

// Only MariaDB executes the text in these comments. A transaction that has not used a transactional table looks as if it had
// ended, so the server is only asked after these errors.
bool has_server_rolled_back(TDBCONNECTION& connection) {
    if (!connection.driver.errors_end_transactions || !connection.transaction.has_work) return false;
    switch (threadvalue::SQLERROR_ATTRIBUTE) {
    case 1020: // the row was changed after it had been read
    case 1206: // too many locks
        return !is_still_open(connection, "SELECT /*M! @@in_transaction AND */ 1").value_or(false);
    case 1205: // timeout while waiting for a lock
        return !is_still_open(connection, "SELECT /*M! @@in_transaction OR NOT @@innodb_rollback_on_timeout AND */ 1")
                    .value_or(false);
    default: return false;
    }
}

// Whether the thread's last SQL error has ended the current transaction.
bool has_ended_with_error(TDBCONNECTION& connection) {
    if (connection.is_unusable) return true;
    if (const auto before = std::exchange(connection.transaction.before_call, std::nullopt))
        return has_lost_marked_work(connection, *before);
    const DriverFacts& driver = connection.driver;
    return (driver.deadlock_ends_transaction && threadvalue_errormsg::SQLERROR_ATTRIBUTE.starts_with("(40001)")) ||
           begin_if_ended(connection) || has_driver_rolled_back(connection) || has_server_rolled_back(connection);
}

// Whether the locale uses UTF-8: then these two bytes are one character.
bool is_utf8(const char* locale) { return std::setlocale(LC_CTYPE, locale) && std::mblen("\u017D", 2) == 2; }

} // namespace

void Initialize() {
    static constexpr const char* encoding = "C.UTF-8";
    const char* const all = std::getenv("LC_ALL"); // overrides all other variables, and can contain any bytes
    if (all && *all && !is_utf8(all)) os_services_env::Set("LC_ALL", encoding);
    os_services_env::Set("LC_CTYPE", encoding);
    std::setlocale(LC_CTYPE, encoding);
    os_services_env::Set("PGCLIENTENCODING", "UTF8");
}

TDBCONNECTION::~TDBCONNECTION() { disconnect_silently(*this); }

bool OpenDatabase(std::string_view data_source, TDBCONNECTION& connection, std::string_view user, std::string_view password,
                  std::string_view operation, bool no_report) {
    static std::atomic<std::uint64_t> openings = 0;
    const std::string name(data_source);
    connection.position = D_OPENDATABASE(0);
    trace_sql(connection, "Open database DSN: " + name);
    disconnect_silently(connection);
    connection.data_source.Set_Bounded_String(data_source, krvu::sbutf8::Truncation::Right);
    connection.user.Set_Bounded_String(user, krvu::sbutf8::Truncation::Right);

    if (allocate_handles(connection, name)) {
        const auto set_time_out = [&] {
            return set_attribute(connection, SQL_ATTR_LOGIN_TIMEOUT, static_cast<SQLULEN>(connection.time_out));
        };
        const std::string obstacle = obstacle_to_login(name, password);
        const auto connect = [&] {
            return obstacle.empty() ? log_in(connection, data_source, user, password) : SQLRETURN{SQL_ERROR};
        };
        if (connection.time_out > 0) in_step(connection, 4, set_time_out);
        note_file_to_open(connection, name);
        if (!SQL_SUCCEEDED(in_step(connection, 6, connect))) {
            connection.last_error = "[OpenDatabase] SqlConnect, DSN=" + name;
            connection.broken = true;
            if (!no_report && obstacle.empty()) Handle_Error(connection, {}, operation, {});
            if (!no_report && !obstacle.empty()) report_obstacle(connection, obstacle, operation);
            free_handles(connection, 8);
            return false;
        }
        connection.connected = true;
        connection.opening = ++openings;
        set_modes(connection);
        learn_driver(connection);
        if (connection.kind == TDATABASEKIND::ORACLE) name_session(connection);
        if (connection.driver.passes_over_new_rows) tell_isolation_level(connection);
    }
    trace_sql(connection, "Open database DSN: " + name + " end");
    return connection.connected;
}

void CloseDatabase(TDBCONNECTION& connection, bool no_commit, const Caller& caller) {
    connection.position = D_CLOSEDATABASE(0);
    trace_sql(connection, [&] { return "Close database DSN: " + std::string(connection.data_source); });
    if (Is_Not_Open(connection)) return;

    const Caller without_context{.debug_message = caller.debug_message, .requester = caller.requester};
    const auto step = [&](int position, std::string_view name, auto&& call) {
        connection.position = D_CLOSEDATABASE(position);
        const SQLRETURN result = call();
        connection.position = D_CLOSEDATABASE(position + 1);
        if (result == SQL_SUCCESS) return true;
        if (!no_commit) {
            connection.last_error = "[CloseDatabase] " + std::string(name) + ", DSN=" + std::string(connection.data_source);
            Handle_Stmt_Error(connection, {}, without_context);
        }
        return false;
    };
    const bool may_commit =
        !no_commit && !connection.transaction.rollback_pending && !connection.transaction.is_void && !connection.is_unusable;
    if (may_commit)
        step(1, "SQLTransact COMMIT", [&] { return SQLTransact(connection.environment, connection.handle, SQL_COMMIT); });
    step(2, "SQLDisconnect", [&] { return disconnect(connection); });
    if (step(4, "SQLFreeHandle HDBC", [&] { return SQLFreeHandle(SQL_HANDLE_DBC, connection.handle); }))
        connection.handle = nullptr;
    step(6, "SQLFreeHandle HENV", [&] { return SQLFreeHandle(SQL_HANDLE_ENV, connection.environment); });
    forget_handles(connection);
    trace_sql(connection, "Close database end");
}

bool has_replaced_file(const TDBCONNECTION& connection) {
    if (!connection.file) return false;
    const auto now = platform::file_identity(connection.file_path);
    return now && now != connection.file; // without any file, a new login would create an empty database
}

// Some drivers notice the loss of a session before the commit: PostgreSQL's driver does, when it frees a statement. Such a
// driver may then see no open transaction, and report the commit as a success. So it is asked first whether the connection is
// dead.
bool is_dead(const TDBCONNECTION& connection) {
    if (connection.driver.commit_notices_loss) return false;
    if (has_replaced_file(connection)) return true;
    SQLULEN dead = SQL_CD_FALSE; // drivers write 32 bits or 64
    return SQL_SUCCEEDED(SQLGetConnectAttr(connection.handle, SQL_ATTR_CONNECTION_DEAD, &dead, 0, nullptr)) &&
           dead != SQL_CD_FALSE;
}

// Some databases do not know the test statement. They are asked for their tables, but only then: a server can need long for
// the list, and wait for other sessions that have locked a table. This needs another statement: if the first one has lost the
// session while it was executed, MariaDB's driver would use freed memory when the same one is executed again.
bool IsConnectionBroken(TDBCONNECTION& connection) {
    if (!connection.connected || connection.is_unusable) return true;
    const bool had_work = connection.transaction.has_work;
    Statement statement;
    if (MyAllocStmt(connection, statement) != SQL_SUCCESS) {
        connection.last_error = "[IsConnectionBroken] SqlAllocStmt";
        return true;
    }
    const auto lists_tables = [&] {
        return MyAllocStmt(connection, statement) == SQL_SUCCESS &&
               SQL_SUCCEEDED(SQLTablesW(statement.handle(), nullptr, 0, nullptr, 0, nullptr, 0, nullptr, 0));
    };
    const bool has_answered = SQL_SUCCEEDED(statement.execute(SqlText(probe_statement(connection)))) ||
                              has_server_refused(statement) || lists_tables();
    connection.transaction.has_work = had_work;
    if (!has_answered) connection.last_error = "[IsConnectionBroken] SQLTables";
    return !has_answered;
}

void Probe_Connection(TDBCONNECTION& connection, const Caller& caller) {
    const std::string_view statement = keep_alive_statement(connection.kind);
    if (!statement.empty()) ExecuteCommand(statement, connection, caller);
}

bool Commit(TDBCONNECTION& connection) { return end_transaction(connection, SQL_COMMIT); }
bool Try_Rollback(TDBCONNECTION& connection) { return end_transaction(connection, SQL_ROLLBACK); }
void Rollback(TDBCONNECTION& connection) { end_transaction(connection, SQL_ROLLBACK); }

bool void_if_lost(TDBCONNECTION& connection) {
    note_rollback(connection);
    if (connection.transaction.before_call) restore_settings(connection); // this tells whether the call has switched the mode
    const bool has_work = connection.transaction.has_work;                // read it before the questions below change it
    const bool is_lost = has_ended_with_error(connection);
    if (is_lost && has_work && !connection.auto_commit) connection.transaction.is_void = true;
    return is_lost;
}

void follow_own_end(TDBCONNECTION& connection) {
    begin_if_ended(connection);
    if (connection.auto_commit) return;
    note_rollback(connection);
    // PostgreSQL's driver has a savepoint of its own, and would roll back if the text has removed it. It forgets that savepoint
    // when a text begins in this way.
    const std::string forget = "SAVEPOINT quillon; RELEASE quillon; ";
    // If the transaction has not ended, the text has gone back to a savepoint, or has begun another transaction.
    if (has_driver_rolled_back(connection, forget)) connection.transaction.has_work = false;
}

bool ending_closes_cursors(const TDBCONNECTION& connection) {
    return connection.transaction.rollback_pending ? connection.driver.rollback_closes_cursors
                                                   : connection.cursor_commit_behavior != SQL_CB_PRESERVE;
}

bool commit_changes(TDBCONNECTION& connection) {
    if (!connection.auto_commit || Commit(connection)) return true;
    Rollback(connection);
    return false;
}

void undo_changes(TDBCONNECTION& connection, Position position) {
    if (!connection.auto_commit) return;
    if (position != Position::D_NONE) connection.position = position;
    Rollback(connection);
    if (position != Position::D_NONE) connection.position = position + 1;
}

void commit_pending_changes(TDBCONNECTION& connection) {
    if (connection.transaction.commit_pending || connection.transaction.rollback_pending) commit_changes(connection);
}

void begin_reading(TDBCONNECTION& connection) {
    if (!connection.auto_commit || !connection.only_reads) return;
    if (connection.transaction.commit_pending) commit_changes(connection);
    connection.transaction.rollback_pending = true;
}

void end_reading(TDBCONNECTION& connection) {
    const bool closes_cursors = ending_closes_cursors(connection) && !connection.statements.empty();
    if (connection.auto_commit && (connection.transaction.commit_pending || !closes_cursors)) Commit(connection);
}

std::string QuoteIdentifier(const TDBCONNECTION& connection, std::string_view name) {
    std::string result(name);
    const char32_t character = connection.quote_character;
    if (connection.kind == TDATABASEKIND::DB_PGSQL && !arguments::Quote_Identifiers) return result;
    if (character == 0 || character == U' ') return result;
    std::string quote = krvu::sfutf8::From_UTF32_Char(character);
    if (is_quoted(name, quote)) return result;
    if (connection.driver.takes_names_for_texts) quote = "`";
    if (connection.kind == TDATABASEKIND::ORACLE) result = krvu::sfutf8::utils::To_Upper(name);
    return quote + doubled(result, quote) + quote;
}

} // namespace nrstruct_sql
