#include "quillon/nrstruct_sql/direct.h"

#include "console/qln_trace.h"
#include "foundation/text/image.h"
#include "quillon/nrstruct_sql/diagnostics.h"
#include "quillon/nrstruct_sql/parameter_buffer.h"
#include "quillon/nrstruct_sql/statement.h"

namespace nrstruct_sql {

namespace {

// Executes the text on a new statement and reads how many rows it has changed.
Outcome execute(const Operation& operation, Statement& statement, std::string_view text, WideText& wide_text,
                std::int64_t& rows) {
    const auto execute_text = [&] { return SQLExecDirectW(statement.handle(), wide_text.data(), SQL_NTS); };
    const Outcome outcome = operation.step({.position = D_EXECDIRECT(6), .accept = Accept::no_data}, statement, execute_text,
                                           [&] { return "[ExecDirect] SQLExecDirect: " + std::string(text); });
    if (outcome != Outcome::done) return outcome;

    SQLLEN count = -1;
    const Outcome counted = operation.step(
        {}, statement, [&] { return SQLRowCount(statement.handle(), &count); },
        [&] { return "[ExecDirect] CountRecord: " + std::string(text); });
    rows = counted == Outcome::done ? count : -1;
    return counted;
}

} // namespace

ExecDirectResult ExecDirect(std::string_view text, TDBCONNECTION& connection, const Caller& caller) {
    const Operation operation{connection, caller};
    WideText wide_text(text);
    ExecDirectResult result;
    Statement statement;
    commit_pending_changes(connection);

    const auto allocate = [&] { return operation.allocate(statement, "ExecDirect", D_EXECDIRECT(0)); };
    if (repeat_after_repair(allocate) != Outcome::done) {
        operation.give_up(statement, D_EXECDIRECT(2));
        return result;
    }

    const auto trace = [&](const auto& line) { qln_trace::Trace_Sql(connection.log, connection.debug, line); };
    trace([&] { return "ExecDirect: " + std::string(text); });
    if (execute(operation, statement, text, wide_text, result.rows) == Outcome::failed) {
        operation.give_up(statement, D_EXECDIRECT(2));
    } else {
        connection.position = D_EXECDIRECT(8);
        statement.free();
        connection.position = D_EXECDIRECT(9);
        if (connection.auto_commit) connection.position = D_EXECDIRECT(10);
        result.success = commit_changes(connection);
        if (connection.auto_commit) connection.position = D_EXECDIRECT(11);
    }
    trace("ExecDirect end");
    return result;
}

ExecuteCommandResult ExecuteCommand(std::string_view text, TDBCONNECTION& connection, const Caller& caller) {
    const Operation operation{connection, caller};
    const auto trace = [&](const auto& line) { qln_trace::Trace_Sql(connection.log, connection.debug, line); };
    WideText wide_text(text);
    ExecuteCommandResult result;
    Statement statement;
    trace([&] { return "ExecuteCommand: " + std::string(text); });
    commit_pending_changes(connection);

    const Step reported{.report = true};
    const auto allocate = [&] { return MyAllocStmt(connection, statement); };
    if (operation.step(reported, statement, allocate, [] { return std::string("[ExecuteCommand] SqlAllocStmt"); }) !=
        Outcome::done)
        return result;

    const auto run = [&] {
        const SQLRETURN executed = SQLExecDirectW(statement.handle(), wide_text.data(), SQL_NTS);
        return executed == SQL_SUCCESS ? Fetch_Integer(connection, statement, result.value) : executed;
    };
    const Outcome outcome = operation.step(reported, statement, run, [&] { return "[ExecuteCommand]: " + std::string(text); });
    statement.free();
    if (outcome != Outcome::done) {
        undo_changes(connection);
        return result;
    }
    result.success = commit_changes(connection);
    trace([&] { return "ExecuteCommand end, result" + number::image(result.value); });
    return result;
}

bool Exec_Direct_Once(TDBCONNECTION& connection, std::string_view text) { return Exec_Direct_Once(connection, text, {}); }

bool Exec_Direct_Once(TDBCONNECTION& connection, std::string_view text, std::initializer_list<std::string_view> values) {
    using global::TCOLUMNKIND;
    WideText wide_text(text);
    Parameters parameters(values.size());
    Statement statement; // goes before the values
    if (statement.allocate(connection) != SQL_SUCCESS) return false;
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
    return SQL_SUCCEEDED(SQLExecDirectW(statement.handle(), wide_text.data(), SQL_NTS));
}

std::int32_t Replace_Par_Markers(std::string& text) {
    constexpr std::string_view marker = "#PAR#";
    constexpr std::string_view replacement = "  ?  "; // as long, so that positions in the text keep their meaning
    static_assert(marker.size() == replacement.size());
    std::int32_t count = 0;
    for (std::size_t at = 0; (at = text.find(marker, at)) != std::string::npos; at += marker.size()) {
        text.replace(at, marker.size(), replacement);
        ++count;
    }
    return count;
}

} // namespace nrstruct_sql
