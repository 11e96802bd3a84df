// An ODBC driver that does what a script says. It takes the place of databases that are not available for tests, and fails
// where a test needs a failure. The driver manager loads it like any other driver.
//
//     script = line*
//     line   = "name" TEXT            -- the name of the database; default "Scripted"
//            | "driver" TEXT          -- the name of the driver's file, which decides its facts; default "scripted"
//            | "quote" CHARACTER      -- the quotation mark around identifiers; default '"'
//            | "cursor" NUMBER        -- SQL_CURSOR_COMMIT_BEHAVIOR and _ROLLBACK_BEHAVIOR; default 2
//            | "concurrency" NUMBER   -- the concurrency that all statements report, whatever was set
//            | "answer" ANSWER        -- for the function's next call; several answers are used in their order
//            | "always" ANSWER        -- for every call that has no answer of its own
//            | "count" NUMBER         -- the result of SQLRowCount after the answer above
//            | "row" VALUE ("|" VALUE)*      -- a row in the result of the answer above
//            | "lost"                 -- in place of a row: one that the driver marks as failed and does not deliver
//            | "deleted"              -- in place of a row: one that the driver marks as deleted
//            | "held"                 -- the call with the answer above waits for a file PATH.go, and deletes it
//            | "no_total"             -- SQLGetData does not report the length of a value that it truncates
//            | "announce" NUMBER      -- SQLGetData reports this length for such a value
//     ANSWER = FUNCTION RESULT [STATE NATIVE TEXT]
//     RESULT = "SUCCESS" | "INFO" | "NO_DATA" | "ERROR"
//            | "NEED_DATA" | "INVALID_HANDLE"
//            | "DEAD"                 -- an error; all calls fail from then on, until a new connection
//
// A call without an answer in the script succeeds. The value "NULL" is an SQL NULL. Other values are converted to the C type
// with which their column is bound.
//
// For the test's own process, the test passes the script directly to the driver (see data_sources.h). For a program in another
// process, the data source names a file with the script, "Script=PATH". The driver reads it at the first connection, and writes
// the calls to PATH.calls.
#include <odbcinst.h>
#include <sql.h>
#include <sqlext.h>
#include <sqlucode.h>
#undef BOOL

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <deque>
#include <fstream>
#include <map>
#include <mutex>
#include <optional>
#include <set>
#include <sstream>
#include <string>
#include <string_view>
#include <thread>
#include <utility>
#include <vector>

namespace {

// --- the script

struct Diagnostic {
    std::string state, text;
    SQLINTEGER native = 0;
};

using Row = std::vector<std::optional<std::string>>; // empty for a lost row

struct Answer {
    SQLRETURN result = SQL_SUCCESS;
    std::optional<Diagnostic> diagnostic = {};
    bool dead = false;
    SQLLEN count = 0;
    std::vector<Row> rows = {};
    std::set<std::size_t> deleted = {}; // the positions of deleted rows
    bool is_held = false;
};

struct Script {
    std::string name = "Scripted";
    std::string driver = "scripted";
    std::string quote = "\"";
    SQLUSMALLINT cursor = SQL_CB_PRESERVE;
    SQLULEN concurrency = 0; // 0: report what was set
    std::map<std::string, std::deque<Answer>> answers;
    std::map<std::string, Answer> always;
    bool dead = false;
    std::optional<SQLLEN> announced;
    std::string go_file;
};

std::mutex lock; // guards what follows
// Never destroyed, because a worker may still close its connection while the test program exits.
Script& script = *new Script;
std::string& notes = *new std::string;
std::ofstream& notes_file = *new std::ofstream; // used in place of `notes` when the script came from a file

std::string rest_of(std::istringstream& line) {
    std::string text;
    std::getline(line >> std::ws, text);
    return text;
}

Answer read_answer(std::istringstream& line) {
    static const std::map<std::string, SQLRETURN> results{
        {"SUCCESS", SQL_SUCCESS},     {"INFO", SQL_SUCCESS_WITH_INFO},        {"NO_DATA", SQL_NO_DATA}, {"ERROR", SQL_ERROR},
        {"NEED_DATA", SQL_NEED_DATA}, {"INVALID_HANDLE", SQL_INVALID_HANDLE}, {"DEAD", SQL_ERROR}};
    std::string result;
    Diagnostic diagnostic;
    line >> result;
    Answer answer{.result = results.at(result), .dead = result == "DEAD"};
    if (line >> diagnostic.state >> diagnostic.native) {
        diagnostic.text = rest_of(line);
        answer.diagnostic = diagnostic;
    }
    return answer;
}

Row read_row(const std::string& text) {
    Row row;
    std::istringstream values(text);
    for (std::string value; std::getline(values, value, '|');)
        row.push_back(value == "NULL" ? std::nullopt : std::optional(value));
    return row;
}

void read_script(const char* text) {
    std::istringstream lines(text);
    Answer* last = nullptr;
    for (std::string content; std::getline(lines, content);) {
        std::istringstream line(content);
        std::string word, function;
        line >> word;
        if (word == "name") script.name = rest_of(line);
        if (word == "driver") script.driver = rest_of(line);
        if (word == "quote") script.quote = rest_of(line);
        if (word == "cursor") line >> script.cursor;
        if (word == "concurrency") line >> script.concurrency;
        if (word == "answer" && line >> function) last = &script.answers[function].emplace_back(read_answer(line));
        if (word == "always" && line >> function) last = &(script.always[function] = read_answer(line));
        if (word == "no_total") script.announced = SQL_NO_TOTAL;
        if (word == "announce") line >> script.announced.emplace();
        if (word == "held") last->is_held = true;
        if (word == "count") line >> last->count;
        if (word == "row") last->rows.push_back(read_row(rest_of(line)));
        if (word == "deleted") last->deleted.insert(last->rows.size());
        if (word == "lost" || word == "deleted") last->rows.emplace_back();
    }
}

void read_script_file(const std::string& data_source) {
    char path[1000] = "";
    SQLGetPrivateProfileString(data_source.c_str(), "Script", "", path, sizeof path, "odbc.ini");
    if (!*path) return;
    std::ostringstream text;
    text << std::ifstream(path).rdbuf();
    read_script(text.str().c_str());
    script.go_file = std::string(path) + ".go";
    notes_file.open(std::string(path) + ".calls");
}

// --- handles

struct Column {
    SQLSMALLINT type = 0;
    char* values = nullptr;
    SQLLEN size = 0;
    SQLLEN* indicators = nullptr;
};

struct Parameter {
    SQLSMALLINT type = 0;
    const char* value = nullptr;
    const SQLLEN* indicator = nullptr;
};

struct Handle {
    SQLSMALLINT type = 0;
    Handle* parent = nullptr;
    std::optional<Diagnostic> diagnostic = {};
    std::set<Handle*> statements = {}; // only for connections
    // Only for statements:
    Answer current = {}; // the answer to its last execution
    std::size_t next_row = 0;
    std::map<SQLUSMALLINT, Column> columns = {};
    std::map<SQLUSMALLINT, Parameter> parameters = {};
    std::optional<std::size_t> bytes_got = {}; // how much SQLGetData has returned of the current value
    int data_calls = 0;                        // calls of SQLParamData that the execution still needs
    SQLULEN rowset_size = 1;
    SQLULEN concurrency = SQL_CONCUR_READ_ONLY;
    SQLULEN* rows_fetched = nullptr;
    SQLUSMALLINT* row_status = nullptr;
};

Handle& handle_of(SQLHANDLE handle) { return *static_cast<Handle*>(handle); }

const char* name_of(SQLSMALLINT type) {
    return type == SQL_HANDLE_ENV ? "ENV" : type == SQL_HANDLE_DBC ? "DBC" : type == SQL_HANDLE_STMT ? "STMT" : "DESC";
}

// --- calls

bool needs_database(std::string_view function) {
    constexpr std::string_view local[] = {"SQLAlloc", "SQLBind", "SQLClose", "SQLDisconnect", "SQLFree", "SQLGet", "SQLSet"};
    return std::ranges::none_of(local, [&](std::string_view beginning) { return function.starts_with(beginning); });
}

// Records a call and returns its answer from the script.
Answer answer_to(const std::string& function, const std::string& arguments) {
    std::unique_lock guard(lock);
    Answer answer;
    if (const auto always = script.always.find(function); always != script.always.end()) answer = always->second;
    if (const auto found = script.answers.find(function); found != script.answers.end() && !found->second.empty()) {
        answer = std::move(found->second.front());
        found->second.pop_front();
    }
    if (script.dead && needs_database(function))
        answer = {.result = SQL_ERROR, .diagnostic = Diagnostic{"08S01", "the connection is dead", 0}};
    if (answer.dead) script.dead = true;
    const char* const result = answer.result == SQL_SUCCESS             ? "\n"
                               : answer.result == SQL_SUCCESS_WITH_INFO ? " -> INFO\n"
                               : answer.result == SQL_NO_DATA           ? " -> NO_DATA\n"
                                                                        : " -> ERROR\n";
    const std::string note = function + (arguments.empty() ? "" : " ") + arguments + result;
    if (notes_file.is_open()) {
        notes_file << note << std::flush;
    } else {
        notes += note;
    }
    if (answer.is_held) {
        const std::string go_file = script.go_file;
        guard.unlock();
        while (std::remove(go_file.c_str()) != 0) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return answer;
}

SQLRETURN call(SQLHANDLE handle, const std::string& function, const std::string& arguments = {}) {
    const Answer answer = answer_to(function, arguments);
    handle_of(handle).diagnostic = answer.diagnostic;
    return answer.result;
}

// Like `call`, for functions that begin a new result.
SQLRETURN execute(SQLHSTMT statement, const std::string& function, const std::string& arguments = {}) {
    Handle& handle = handle_of(statement);
    if (handle.current.dead && function != "SQLExecute") { // MariaDB's driver would use freed memory here
        std::fputs("a statement that has lost its session is used again\n", stderr);
        std::abort();
    }
    handle.current = answer_to(function, arguments);
    handle.diagnostic = handle.current.diagnostic;
    handle.next_row = 0;
    return handle.current.result;
}

std::string number(SQLLEN value) { return std::to_string(value); }

// --- texts

// Converts a text to ASCII. Scripts and tests use only ASCII for such texts; other characters become "?".
std::string text_of(const SQLWCHAR* text, SQLINTEGER length) {
    if (!text) return "null";
    std::string result;
    for (SQLINTEGER at = 0; length == SQL_NTS ? text[at] != 0 : at < length; ++at)
        result += text[at] < 0x80 ? static_cast<char>(text[at]) : '?';
    return result;
}

// Writes a text with a NUL, truncated to `room` bytes. Returns the length of the whole text in bytes.
SQLLEN put_text(std::string_view text, SQLPOINTER buffer, SQLLEN room) {
    const std::size_t units = static_cast<std::size_t>(std::max<SQLLEN>(room, 0)) / sizeof(SQLWCHAR);
    if (buffer && units > 0) {
        const std::size_t kept = std::min(units - 1, text.size());
        auto* const to = static_cast<SQLWCHAR*>(buffer);
        std::copy_n(text.begin(), kept, to);
        to[kept] = 0;
    }
    return static_cast<SQLLEN>(text.size() * sizeof(SQLWCHAR));
}

template <class T>
T read(const char* from) {
    T value;
    std::memcpy(&value, from, sizeof value);
    return value;
}

// The value of a parameter at an execution, in the form that scripts use.
std::string value_of(const Parameter& parameter) {
    if (parameter.indicator && *parameter.indicator == SQL_NULL_DATA) return "NULL";
    switch (parameter.type) {
    case SQL_C_SLONG: return std::to_string(read<SQLINTEGER>(parameter.value));
    case SQL_C_SBIGINT: return std::to_string(read<SQLBIGINT>(parameter.value));
    case SQL_C_BINARY:
        return *parameter.indicator < 0 ? number(SQL_LEN_DATA_AT_EXEC(*parameter.indicator)) + " bytes to come"
                                        : number(*parameter.indicator) + " bytes";
    case SQL_C_DOUBLE: {
        std::ostringstream text;
        text << read<double>(parameter.value);
        return text.str();
    }
    case SQL_C_TYPE_TIMESTAMP: {
        const auto time = read<SQL_TIMESTAMP_STRUCT>(parameter.value);
        char text[80];
        std::snprintf(text, sizeof text, "%04d-%02u-%02u %02u:%02u:%02u.%03u", time.year, time.month, time.day, time.hour,
                      time.minute, time.second, time.fraction / 1'000'000);
        return text;
    }
    default: {
        const SQLLEN bytes = parameter.indicator ? *parameter.indicator : SQL_NTS;
        const auto length = bytes < 0 ? SQL_NTS : static_cast<SQLINTEGER>(bytes / static_cast<SQLLEN>(sizeof(SQLWCHAR)));
        return text_of(reinterpret_cast<const SQLWCHAR*>(parameter.value), length);
    }
    }
}

std::string values_of(const std::map<SQLUSMALLINT, Parameter>& parameters) {
    std::string values;
    for (const auto& [number, parameter] : parameters) values += (values.empty() ? "" : "|") + value_of(parameter);
    return values;
}

// --- fetching

template <class T>
SQLLEN put_number(const T& value, char* to) {
    std::memcpy(to, &value, sizeof value);
    return sizeof value;
}

SQLLEN put_timestamp(const std::string& text, char* to) {
    SQL_TIMESTAMP_STRUCT time{};
    int milliseconds = 0;
    std::sscanf(text.c_str(), "%hd-%hu-%hu %hu:%hu:%hu.%d", &time.year, &time.month, &time.day, &time.hour, &time.minute,
                &time.second, &milliseconds);
    time.fraction = static_cast<SQLUINTEGER>(milliseconds) * 1'000'000;
    return put_number(time, to);
}

void put_value(const Column& column, SQLULEN place, const std::optional<std::string>& value) {
    SQLLEN length = SQL_NULL_DATA;
    if (value) {
        const auto at = [&](SQLLEN size) { return column.values + static_cast<SQLLEN>(place) * size; };
        switch (column.type) {
        case SQL_C_SLONG: length = put_number(static_cast<SQLINTEGER>(std::stoll(*value)), at(sizeof(SQLINTEGER))); break;
        case SQL_C_SBIGINT: length = put_number(static_cast<SQLBIGINT>(std::stoll(*value)), at(sizeof(SQLBIGINT))); break;
        case SQL_C_DOUBLE: length = put_number(std::stod(*value), at(sizeof(double))); break;
        case SQL_C_TYPE_TIMESTAMP: length = put_timestamp(*value, at(sizeof(SQL_TIMESTAMP_STRUCT))); break;
        default: length = put_text(*value, at(column.size), column.size); break;
        }
    }
    if (column.indicators) column.indicators[place] = length;
}

// The values that an edit through the cursor reads from the bound columns. `place` is the row's position in the rowset, from 0
// on.
std::string row_of(const Handle& handle, SQLULEN place) {
    std::string values;
    for (const auto& [number, column] : handle.columns) {
        const SQLLEN* const indicator = column.indicators + place;
        const Parameter value{column.type, column.values + static_cast<SQLLEN>(place) * column.size, indicator};
        values += (values.empty() ? "" : "|") + (*indicator == SQL_COLUMN_IGNORE ? "IGNORE" : value_of(value));
    }
    return values;
}

// Sets the position for the next fetch.
void place_cursor(Handle& handle, SQLLEN orientation, SQLLEN row) {
    if (orientation == SQL_FETCH_ABSOLUTE)
        handle.next_row = std::min(static_cast<std::size_t>(row - 1), handle.current.rows.size());
}

// Delivers the next rowset, unless the script says that the call fails.
SQLRETURN fetch(SQLHSTMT statement, const std::string& function, const std::string& arguments = {}) {
    const SQLRETURN result = call(statement, function, arguments);
    Handle& handle = handle_of(statement);
    const std::vector<Row>& rows = handle.current.rows;
    if (!SQL_SUCCEEDED(result)) return result;

    const std::size_t count = std::min<std::size_t>(handle.rowset_size, rows.size() - handle.next_row);
    bool lost = false;
    for (std::size_t place = 0; place < count; ++place) {
        const Row& row = rows[handle.next_row + place];
        for (const auto& [number, column] : handle.columns) {
            if (column.values && number <= row.size()) put_value(column, place, row[number - 1u]);
        }
    }
    for (std::size_t place = 0; place < handle.rowset_size; ++place) {
        const bool is_deleted = handle.current.deleted.contains(handle.next_row + place);
        const bool is_lost = place < count && !is_deleted && rows[handle.next_row + place].empty();
        lost = lost || is_lost;
        const SQLUSMALLINT status = is_deleted ? SQL_ROW_DELETED : is_lost ? SQL_ROW_ERROR : SQL_ROW_SUCCESS;
        if (handle.row_status) handle.row_status[place] = place >= count ? SQLUSMALLINT{SQL_ROW_NOROW} : status;
    }
    if (handle.rows_fetched) *handle.rows_fetched = count;
    handle.next_row += count;
    handle.bytes_got.reset();
    return count == 0 ? SQL_NO_DATA : lost ? SQL_SUCCESS_WITH_INFO : result;
}

} // namespace

// --- what the driver manager calls

extern "C" {

// Begins a new script and forgets all recorded calls. A text that begins with "+" is added to the present script. With null,
// returns the calls since the last time, with one line for each: "SQLExecDirectW SELECT 1 -> ERROR". The returned text is valid
// until the next call.
const char* scripted_odbc(const char* text) {
    static std::string returned;
    const std::scoped_lock guard(lock);
    if (!text) {
        returned = std::exchange(notes, {});
        return returned.c_str();
    }
    if (*text == '+') {
        read_script(text + 1);
    } else {
        script = {};
        notes.clear();
        read_script(text);
    }
    return nullptr;
}

SQLRETURN SQLAllocHandle(SQLSMALLINT type, SQLHANDLE parent, SQLHANDLE* handle) {
    const Answer answer = answer_to("SQLAllocHandle", name_of(type));
    if (parent) handle_of(parent).diagnostic = answer.diagnostic;
    auto* const made =
        SQL_SUCCEEDED(answer.result) ? new Handle{.type = type, .parent = static_cast<Handle*>(parent)} : nullptr;
    if (made && type == SQL_HANDLE_STMT) made->parent->statements.insert(made);
    *handle = made;
    return answer.result;
}

SQLRETURN SQLFreeHandle(SQLSMALLINT type, SQLHANDLE handle) {
    const SQLRETURN result = call(handle, "SQLFreeHandle", name_of(type));
    if (type == SQL_HANDLE_STMT) handle_of(handle).parent->statements.erase(&handle_of(handle));
    delete &handle_of(handle);
    return result;
}

SQLRETURN SQLSetEnvAttr(SQLHENV environment, SQLINTEGER attribute, SQLPOINTER value, SQLINTEGER) {
    return call(environment, "SQLSetEnvAttr", number(attribute) + "=" + number(reinterpret_cast<SQLLEN>(value)));
}

SQLRETURN SQLConnectW(SQLHDBC connection, SQLWCHAR* source, SQLSMALLINT source_length, SQLWCHAR* user, SQLSMALLINT user_length,
                      SQLWCHAR* password, SQLSMALLINT password_length) {
    const std::string data_source = text_of(source, source_length);
    {
        const std::scoped_lock guard(lock);
        script.dead = false;
        if (!notes_file.is_open()) read_script_file(data_source);
    }
    return call(connection, "SQLConnectW",
                data_source + "|" + text_of(user, user_length) + "|" + text_of(password, password_length));
}

SQLRETURN SQLDisconnect(SQLHDBC connection) {
    const SQLRETURN result = call(connection, "SQLDisconnect");
    if (!SQL_SUCCEEDED(result)) return result;
    for (const Handle* const statement : std::exchange(handle_of(connection).statements, {})) delete statement;
    return result;
}

SQLRETURN SQLSetConnectAttrW(SQLHDBC connection, SQLINTEGER attribute, SQLPOINTER value, SQLINTEGER) {
    return call(connection, "SQLSetConnectAttr", number(attribute) + "=" + number(reinterpret_cast<SQLLEN>(value)));
}

SQLRETURN SQLGetInfoW(SQLHDBC connection, SQLUSMALLINT information, SQLPOINTER value, SQLSMALLINT room, SQLSMALLINT* length) {
    const SQLRETURN result = call(connection, "SQLGetInfoW", number(information));
    if (!SQL_SUCCEEDED(result)) return result;
    const std::scoped_lock guard(lock);
    const auto put = [&](std::string_view text) {
        const SQLLEN bytes = put_text(text, value, room);
        if (length) *length = static_cast<SQLSMALLINT>(bytes);
    };
    switch (information) {
    case SQL_DBMS_NAME: put(script.name); break;
    case SQL_IDENTIFIER_QUOTE_CHAR: put(script.quote); break;
    case SQL_DRIVER_ODBC_VER: put("03.52"); break;
    case SQL_DRIVER_NAME: put(script.driver); break;
    case SQL_COLLATION_SEQ: put(""); break;
    case SQL_CURSOR_ROLLBACK_BEHAVIOR:
    case SQL_CURSOR_COMMIT_BEHAVIOR: std::memcpy(value, &script.cursor, sizeof script.cursor); break;
    case SQL_SCHEMA_USAGE:
    case SQL_CATALOG_USAGE:
    case SQL_FETCH_DIRECTION:
    case SQL_DYNAMIC_CURSOR_ATTRIBUTES1:
    case SQL_DYNAMIC_CURSOR_ATTRIBUTES2: std::memset(value, 0, sizeof(SQLUINTEGER)); break;
    default: std::memset(value, 0, sizeof(SQLUSMALLINT)); break;
    }
    return result;
}

SQLRETURN SQLEndTran(SQLSMALLINT, SQLHANDLE handle, SQLSMALLINT completion) {
    return call(handle, "SQLEndTran", completion == SQL_COMMIT ? "COMMIT" : "ROLLBACK");
}

SQLRETURN SQLSetStmtAttrW(SQLHSTMT statement, SQLINTEGER attribute, SQLPOINTER value, SQLINTEGER) {
    Handle& handle = handle_of(statement);
    switch (attribute) {
    case SQL_ATTR_ROWS_FETCHED_PTR: handle.rows_fetched = static_cast<SQLULEN*>(value); return SQL_SUCCESS;
    case SQL_ATTR_ROW_STATUS_PTR: handle.row_status = static_cast<SQLUSMALLINT*>(value); return SQL_SUCCESS;
    case SQL_ATTR_CONCURRENCY: handle.concurrency = reinterpret_cast<SQLULEN>(value); break;
    case SQL_ATTR_ROW_ARRAY_SIZE: handle.rowset_size = reinterpret_cast<SQLULEN>(value); break;
    default: break;
    }
    return call(statement, "SQLSetStmtAttr", number(attribute) + "=" + number(reinterpret_cast<SQLLEN>(value)));
}

// These calls are not recorded, because the driver manager asks for the descriptors of every new statement.
SQLRETURN SQLGetStmtAttrW(SQLHSTMT statement, SQLINTEGER attribute, SQLPOINTER value, SQLINTEGER, SQLINTEGER*) {
    if (attribute != SQL_ATTR_CONCURRENCY) return SQL_ERROR;
    const std::scoped_lock guard(lock);
    *static_cast<SQLULEN*>(value) = script.concurrency != 0 ? script.concurrency : handle_of(statement).concurrency;
    return SQL_SUCCESS;
}

SQLRETURN SQLPrepareW(SQLHSTMT statement, SQLWCHAR* text, SQLINTEGER length) {
    return call(statement, "SQLPrepareW", text_of(text, length));
}

SQLRETURN SQLExecute(SQLHSTMT statement) {
    Handle& handle = handle_of(statement);
    const SQLRETURN result = execute(statement, "SQLExecute", values_of(handle.parameters));
    const bool needs_data = std::ranges::any_of(handle.parameters, [](const auto& parameter) {
        return parameter.second.indicator && *parameter.second.indicator <= SQL_LEN_DATA_AT_EXEC_OFFSET;
    });
    handle.data_calls = needs_data ? 2 : 0;
    return needs_data && SQL_SUCCEEDED(result) ? SQL_NEED_DATA : result;
}

SQLRETURN SQLParamData(SQLHSTMT statement, SQLPOINTER*) {
    const SQLRETURN result = call(statement, "SQLParamData");
    return SQL_SUCCEEDED(result) && --handle_of(statement).data_calls > 0 ? SQL_NEED_DATA : result;
}

SQLRETURN SQLPutData(SQLHSTMT statement, SQLPOINTER, SQLLEN length) { return call(statement, "SQLPutData", number(length)); }

SQLRETURN SQLCancel(SQLHSTMT statement) { return call(statement, "SQLCancel"); }

// Delivers the value as bytes, piece by piece.
SQLRETURN SQLGetData(SQLHSTMT statement, SQLUSMALLINT column, SQLSMALLINT, SQLPOINTER buffer, SQLLEN room, SQLLEN* length) {
    const SQLRETURN result = call(statement, "SQLGetData", number(room));
    if (!SQL_SUCCEEDED(result)) return result;
    Handle& handle = handle_of(statement);
    const std::optional<std::string>& value = handle.current.rows.at(handle.next_row - 1).at(column - 1u);
    if (!value) return *length = SQL_NULL_DATA, result;
    if (handle.bytes_got == value->size()) return SQL_NO_DATA;
    const std::size_t before = handle.bytes_got.value_or(0);
    handle.bytes_got = before + value->copy(static_cast<char*>(buffer), static_cast<std::size_t>(room), before);
    *length = static_cast<SQLLEN>(value->size() - before);
    const std::scoped_lock guard(lock);
    if (script.announced && (*length > room || *script.announced > room)) *length = *script.announced;
    return *length == SQL_NO_TOTAL || *length > room ? SQL_SUCCESS_WITH_INFO : result;
}

SQLRETURN SQLExecDirectW(SQLHSTMT statement, SQLWCHAR* text, SQLINTEGER length) {
    const std::string values = values_of(handle_of(statement).parameters);
    return execute(statement, "SQLExecDirectW", text_of(text, length) + (values.empty() ? "" : " " + values));
}

SQLRETURN SQLTablesW(SQLHSTMT statement, SQLWCHAR*, SQLSMALLINT, SQLWCHAR*, SQLSMALLINT, SQLWCHAR*, SQLSMALLINT, SQLWCHAR*,
                     SQLSMALLINT) {
    return execute(statement, "SQLTablesW");
}

SQLRETURN SQLColumnsW(SQLHSTMT statement, SQLWCHAR* catalog, SQLSMALLINT catalog_length, SQLWCHAR* schema,
                      SQLSMALLINT schema_length, SQLWCHAR* table, SQLSMALLINT table_length, SQLWCHAR* column,
                      SQLSMALLINT column_length) {
    return execute(statement, "SQLColumnsW",
                   text_of(catalog, catalog_length) + "|" + text_of(schema, schema_length) + "|" +
                       text_of(table, table_length) + "|" + text_of(column, column_length));
}

// The driver manager calls this after every execution, so the call is recorded only when the script has an answer for it.
SQLRETURN SQLNumResultCols(SQLHSTMT statement, SQLSMALLINT* count) {
    const std::vector<Row>& rows = handle_of(statement).current.rows;
    *count = static_cast<SQLSMALLINT>(rows.empty() ? 0 : rows.front().size());
    const bool is_scripted = [] {
        const std::scoped_lock guard(lock);
        return script.answers.contains("SQLNumResultCols") || script.always.contains("SQLNumResultCols");
    }();
    return is_scripted ? call(statement, "SQLNumResultCols") : SQL_SUCCESS;
}

SQLRETURN SQLRowCount(SQLHSTMT statement, SQLLEN* count) {
    *count = handle_of(statement).current.count;
    return call(statement, "SQLRowCount");
}

SQLRETURN SQLBindCol(SQLHSTMT statement, SQLUSMALLINT column, SQLSMALLINT type, SQLPOINTER values, SQLLEN size,
                     SQLLEN* indicators) {
    handle_of(statement).columns[column] = {type, static_cast<char*>(values), size, indicators};
    return call(statement, "SQLBindCol", number(column) + " as " + number(type));
}

SQLRETURN SQLBindParameter(SQLHSTMT statement, SQLUSMALLINT parameter, SQLSMALLINT direction, SQLSMALLINT c_type,
                           SQLSMALLINT sql_type, SQLULEN size, SQLSMALLINT digits, SQLPOINTER value, SQLLEN,
                           SQLLEN* indicator) {
    handle_of(statement).parameters[parameter] = {c_type, static_cast<const char*>(value), indicator};
    return call(statement, "SQLBindParameter",
                number(parameter) + " direction " + number(direction) + " as " + number(c_type) + " to " + number(sql_type) +
                    "(" + std::to_string(size) + "," + number(digits) + ")");
}

SQLRETURN SQLFetch(SQLHSTMT statement) { return fetch(statement, "SQLFetch"); }

SQLRETURN SQLFetchScroll(SQLHSTMT statement, SQLSMALLINT orientation, SQLLEN offset) {
    place_cursor(handle_of(statement), orientation, offset);
    return fetch(statement, "SQLFetchScroll", number(orientation) + " " + number(offset));
}

SQLRETURN SQLExtendedFetch(SQLHSTMT statement, SQLUSMALLINT orientation, SQLLEN offset, SQLULEN* rows_fetched,
                           SQLUSMALLINT* row_status) {
    handle_of(statement).rows_fetched = rows_fetched;
    handle_of(statement).row_status = row_status;
    place_cursor(handle_of(statement), orientation, offset);
    return fetch(statement, "SQLExtendedFetch", number(orientation) + " " + number(offset));
}

// Records the edit, but does not change the result.
SQLRETURN SQLSetPos(SQLHSTMT statement, SQLSETPOSIROW row, SQLUSMALLINT operation, SQLUSMALLINT) {
    const std::string values = operation == SQL_DELETE ? "" : row_of(handle_of(statement), row - 1);
    const char* const name = operation == SQL_DELETE ? " DELETE" : operation == SQL_ADD ? " ADD " : " UPDATE ";
    return call(statement, "SQLSetPos", std::to_string(row) + name + values);
}

SQLRETURN SQLMoreResults(SQLHSTMT statement) {
    handle_of(statement).current = {};
    const SQLRETURN result = call(statement, "SQLMoreResults");
    return result == SQL_SUCCESS ? SQL_NO_DATA : result;
}

SQLRETURN SQLCloseCursor(SQLHSTMT statement) { return call(statement, "SQLCloseCursor"); }

SQLRETURN SQLFreeStmt(SQLHSTMT statement, SQLUSMALLINT option) {
    if (option == SQL_UNBIND) handle_of(statement).columns.clear();
    if (option == SQL_RESET_PARAMS) handle_of(statement).parameters.clear();
    return call(statement, "SQLFreeStmt", number(option));
}

SQLRETURN SQLGetDiagRecW(SQLSMALLINT, SQLHANDLE handle, SQLSMALLINT record, SQLWCHAR* state, SQLINTEGER* native, SQLWCHAR* text,
                         SQLSMALLINT room, SQLSMALLINT* length) {
    const std::optional<Diagnostic>& diagnostic = handle_of(handle).diagnostic;
    if (record != 1 || !diagnostic) return SQL_NO_DATA;
    if (state) put_text(diagnostic->state, state, 6 * sizeof(SQLWCHAR));
    if (native) *native = diagnostic->native;
    if (text) put_text(diagnostic->text, text, room * static_cast<SQLLEN>(sizeof(SQLWCHAR)));
    if (length) *length = static_cast<SQLSMALLINT>(diagnostic->text.size());
    return SQL_SUCCESS;
}

// The driver manager passes on diagnostics only if the driver has this function. It needs no field from it.
SQLRETURN SQLGetDiagFieldW(SQLSMALLINT, SQLHANDLE, SQLSMALLINT, SQLSMALLINT, SQLPOINTER, SQLSMALLINT, SQLSMALLINT*) {
    return SQL_NO_DATA;
}

} // extern "C"
