#include "quillon/nrstruct_sql/login.h"

#include <algorithm>
#include <clocale>
#include <cstdlib>
#include <mutex>
#include <set>
#include <utility>

#include "base/checked.h"
#include "console/monitors/database_trace.h"
#include "foundation/text/letters/utf8.h"
#include "foundation/text/letters/utf8_search.h"
#include "process/arguments/arguments.h"
#include "process/os/environment.h"
#include "process/threads/last_sql_error.h"
#include "quillon/nrstruct_sql/diagnostics.h"
#include "quillon/nrstruct_sql/direct.h"

namespace nrstruct_sql {

namespace {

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
    if (SQLHDBC handle = std::exchange(connection.handle, nullptr)) SQLFreeHandle(SQL_HANDLE_DBC, handle);
    connection.position = D_OPENDATABASE(step + 1);
    if (SQLHENV handle = std::exchange(connection.environment, nullptr)) SQLFreeHandle(SQL_HANDLE_ENV, handle);
    connection.position = D_OPENDATABASE(step + 2);
    disconnect_silently(connection); // resets the rest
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
    read_text(connection, SQL_DRIVER_NAME, driver);
    if (driver.find("psqlodbc") == std::string::npos) return;
    if (number_of(connection, use_declare_fetch, 0) == 0) return;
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

// Shows the name of this connection in Oracle's list of sessions.
void name_session(TDBCONNECTION& connection) {
    connection.position = D_OPENDATABASE(23);
    const std::string name = krvu::sfutf8::Replace(connection.name, "'", "''", true);
    ExecDirect("CALL DBMS_SESSION.SET_IDENTIFIER('" + name + "')", connection, {});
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

} // namespace nrstruct_sql
