#include "quillon/nrstruct_sql/direct.h"

#include <iterator>
#include <utility>

#include "foundation/text/letters/utf16.h"
#include "foundation/text/numbers/image.h"
#include "quillon/nrstruct_sql/buffers/parameter_buffer.h"
#include "quillon/nrstruct_sql/diagnostics.h"
#include "quillon/nrstruct_sql/statement.h"

namespace nrstruct_sql {

namespace {

// Executes the text and reads how many rows it has changed.
bool execute(const Operation& operation, const Statement& statement, const SqlText& sql, std::int64_t& rows) {
    const auto count_rows = [&](std::int32_t number, SQLRETURN returned) {
        if (number > 1 || returned == SQL_NO_DATA) return true;
        SQLLEN count = -1;
        const Outcome counted = operation.step(
            {}, statement, [&] { return SQLRowCount(statement.handle(), &count); },
            [&] { return "[ExecDirect] CountRecord: " + sql.text(); });
        rows = counted == Outcome::done ? count : -1;
        return counted == Outcome::done;
    };
    return operation.execute_whole(statement,
                                   {.position = D_EXECDIRECT(6),
                                    .text = &sql,
                                    .error_text = [&](const char*) { return "[ExecDirect] SQLExecDirect: " + sql.text(); },
                                    .look = count_rows});
}

template <class Unit>
std::optional<std::basic_string<Unit>> get_units(const Statement& statement, SQLUSMALLINT column, SQLSMALLINT type) {
    std::basic_string<Unit> text;
    Unit piece[2000];
    for (;;) {
        SQLLEN bytes = 0; // of the part that has not been read yet
        const SQLRETURN result = SQLGetData(statement.handle(), column, type, piece, sizeof piece, &bytes);
        if (!SQL_SUCCEEDED(result) || bytes == SQL_NULL_DATA) return std::nullopt;
        const bool is_last = bytes >= 0 && std::cmp_less(bytes, sizeof piece);
        text.append(piece, is_last ? static_cast<std::size_t>(bytes) / sizeof(Unit) : std::size(piece) - 1);
        if (is_last) return text;
    }
}

} // namespace

ExecDirectResult ExecDirect(std::string_view text, TDBCONNECTION& connection, const Caller& caller) {
    const Operation operation{connection, caller};
    const SqlText sql(text);
    ExecDirectResult result;
    Statement statement;
    commit_pending_changes(connection);

    const auto allocate = [&] { return operation.allocate(statement, "ExecDirect", D_EXECDIRECT(0)); };
    if (repeat_after_repair(allocate) != Outcome::done) {
        operation.give_up(statement, D_EXECDIRECT(2));
        return result;
    }

    trace_sql(connection, [&] { return "ExecDirect: " + std::string(text); });
    if (execute(operation, statement, sql, result.rows)) {
        result.success = operation.free_and_commit(statement, D_EXECDIRECT(8), D_EXECDIRECT(10));
    } else {
        operation.give_up(statement, D_EXECDIRECT(2));
    }
    trace_sql(connection, "ExecDirect end");
    return result;
}

ExecuteCommandResult ExecuteCommand(std::string_view text, TDBCONNECTION& connection, const Caller& caller) {
    const Operation operation{connection, caller};
    const SqlText sql(text);
    ExecuteCommandResult result;
    Statement statement;
    trace_sql(connection, [&] { return "ExecuteCommand: " + std::string(text); });
    commit_pending_changes(connection);

    const Step reported{.report = true};
    const auto allocate = [&] { return MyAllocStmt(connection, statement); };
    if (operation.step(reported, statement, allocate, [] { return std::string("[ExecuteCommand] SqlAllocStmt"); }) !=
        Outcome::done)
        return result;

    const auto run = [&] {
        const SQLRETURN executed = statement.execute(sql);
        return executed == SQL_SUCCESS ? Fetch_Integer(connection, statement, result.value) : executed;
    };
    const Outcome outcome = operation.step(reported, statement, run, [&] { return "[ExecuteCommand]: " + std::string(text); });
    statement.free();
    if (outcome != Outcome::done) {
        undo_changes(connection);
        return result;
    }
    result.success = commit_changes(connection);
    trace_sql(connection, [&] { return "ExecuteCommand end, result" + number::image(result.value); });
    return result;
}

bool Bind_Texts(const TDBCONNECTION& connection, const Statement& statement, std::initializer_list<std::string_view> values,
                Parameters& parameters) {
    using global::TCOLUMNKIND;
    parameters = Parameters(values.size());
    SQLUSMALLINT number = 0;
    for (const std::string_view each : values) {
        global::TUNIVAL value(global::TUNIVALKIND::TXT, std::string(each));
        value.status = global::TSTATUSBIT::VALID;
        DINFO& parameter = parameters[number++];
        Value_To_Param_Buffer(TCOLUMNKIND::TEXT, value, parameter, connection);
        const SQLRETURN bound =
            parameter.bind(statement, TCOLUMNKIND::TEXT, number, SQL_PARAM_INPUT, Parameter_Type_Of(TCOLUMNKIND::TEXT));
        if (!SQL_SUCCEEDED(bound)) return false;
    }
    return true;
}

bool Exec_Direct_Once(TDBCONNECTION& connection, std::string_view text) {
    const SqlText sql(text);
    Statement statement;
    // Otherwise, that rollback would undo this.
    if (connection.transaction.rollback_pending) commit_pending_changes(connection);
    if (statement.allocate(connection) != SQL_SUCCESS) return false;
    const SQLRETURN result = statement.execute(sql);
    return SQL_SUCCEEDED(result) || result == SQL_NO_DATA; // no row was changed
}

std::optional<std::string> Get_Text(const TDBCONNECTION& connection, const Statement& statement, SQLUSMALLINT column) {
    if (connection.driver.wants_utf8_values) return get_units<char>(statement, column, SQL_C_CHAR);
    const std::optional<std::u16string> units = get_units<char16_t>(statement, column, SQL_C_WCHAR);
    return units ? std::optional(krvu::sfutf16::To_UTF8(*units)) : std::nullopt;
}

std::int32_t Replace_Par_Markers(std::string& text) {
    constexpr std::string_view marker = "#PAR#";
    constexpr std::string_view replacement = "  ?  "; // the same length, so that positions in the text do not change
    static_assert(marker.size() == replacement.size());
    std::int32_t count = 0;
    for (std::size_t at = 0; (at = text.find(marker, at)) != std::string::npos; at += marker.size()) {
        text.replace(at, marker.size(), replacement);
        ++count;
    }
    return count;
}

} // namespace nrstruct_sql
