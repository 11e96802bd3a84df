#include "quillon/nrstruct_sql/script_statement.h"

#include <algorithm>
#include <iterator>
#include <string>
#include <utility>

#include "console/qln_trace.h"
#include "quillon/nrstruct_sql/diagnostics.h"
#include "quillon/nrstruct_sql/direct.h"
#include "quillon/nrstruct_sql/parameter_binding.h"
#include "quillon/nrstruct_sql/sql_3x.h"

namespace nrstruct_sql {

namespace {

// A commit that would close the cursor of a result waits until the result has been read.
bool commit_execution(TDBCONNECTION& connection, const Statement& statement) {
    if (connection.auto_commit && connection.cursor_commit_behavior != SQL_CB_PRESERVE) {
        SQLSMALLINT columns = 0;
        SQLNumResultCols(statement.handle(), &columns);
        connection.commit_pending = columns > 0;
    }
    return connection.commit_pending || commit_changes(connection);
}

// How an operation executes the statement.
struct Execution {
    std::string_view operation_name;
    std::string shown_text;
    Position position;   // before it
    bool report = false; // when it fails
};

// Binds the columns of the result, unless an earlier execution has. This comes first, so that nothing is done yet when it
// fails.
bool bind_columns(const Operation& operation, TSCRIPTSTMT& script, const Execution& execution) {
    if (!script.buffers.empty()) return true;
    for (const global::TCOLUMNKIND kind : script.columns) {
        const auto number = static_cast<SQLUSMALLINT>(script.buffers.size() + 1);
        auto [buffer, outcome] = Bind_Fetch_Column(operation, script.statement,
                                                   {.operation_name = execution.operation_name,
                                                    .message_tail = execution.shown_text,
                                                    .position = D_PREPARESQLSTMT(71),
                                                    .report = execution.report,
                                                    .kind = kind,
                                                    .number = number,
                                                    .result_column = number,
                                                    .rows = TSCRIPTSTMT::rowset_size});
        script.buffers.push_back(std::move(buffer));
        if (outcome != Outcome::done) return false;
    }
    return true;
}

bool execute(const Operation& operation, TSCRIPTSTMT& script, const Execution& execution) {
    if (!bind_columns(operation, script, execution)) return false;
    return operation.step(
               {.position = execution.position, .accept = Accept::no_data, .report = execution.report}, script.statement,
               [&] { return SQLExecute(script.statement.handle()); },
               [&] { return "[" + std::string(execution.operation_name) + "] Execute: " + execution.shown_text + ","; }) !=
           Outcome::failed;
}

// `no_data` for a text that only reads but has no result.
Outcome prepare(const Operation& operation, const Statement& statement, const ScriptText& script, WideText& text) {
    const auto step = [&](Step rules, const char* name, auto&& call) {
        return operation.step(rules, statement, call,
                              [&] { return "[PrepareSqlStmt] " + std::string(name) + ": " + std::string(script.text); });
    };
    Outcome outcome = Outcome::done;
    if (operation.connection.kind != TDATABASEKIND::MSSQL) {
        outcome = step({.position = D_PREPARESQLSTMT(10)}, "SQLSetScrollOptions", [&] {
            return sql_3x::utils::SQLSetScrollOptions(statement.handle(), SQL_CONCUR_READ_ONLY, SQL_SCROLL_FORWARD_ONLY,
                                                      TSCRIPTSTMT::rowset_size);
        });
    }
    if (outcome == Outcome::done) {
        outcome = step({.position = D_PREPARESQLSTMT(6)}, "SQLPrepare",
                       [&] { return SQLPrepareW(statement.handle(), text.data(), SQL_NTS); });
    }
    if (outcome == Outcome::done && script.reading_only) {
        outcome = step({.accept = Accept::no_data}, "SQLNumResultCols", [&]() -> SQLRETURN {
            SQLSMALLINT columns = 0;
            const SQLRETURN result = SQLNumResultCols(statement.handle(), &columns);
            return SQL_SUCCEEDED(result) && columns == 0 ? SQL_NO_DATA : result;
        });
    }
    return outcome;
}

// After a failure: the next binding begins afresh, and the driver must not keep the addresses.
void drop_buffers(TSCRIPTSTMT& script) {
    if (script.statement) {
        SQLFreeStmt(script.statement.handle(), SQL_CLOSE);
        SQLFreeStmt(script.statement.handle(), SQL_UNBIND);
        SQLFreeStmt(script.statement.handle(), SQL_RESET_PARAMS);
    }
    script.buffers.clear();
    script.parameters.clear();
}

} // namespace

PreparedScript PrepareSqlStmt(const ScriptText& script, TDBCONNECTION& connection, const Caller& caller) {
    const Operation operation{connection, caller};
    const auto trace = [&](const auto& line) { qln_trace::Trace_Sql(connection.log, connection.debug, line); };
    std::string text(script.text);
    if (script.has_parameters) Replace_Par_Markers(text);
    WideText wide_text(text);
    auto made = std::make_unique<TSCRIPTSTMT>();
    std::ranges::transform(script.columns, std::back_inserter(made->columns), Column_Kind_Of);
    commit_pending_changes(connection);

    Outcome outcome =
        repeat_after_repair([&] { return operation.allocate(made->statement, "PrepareSqlStmt", D_PREPARESQLSTMT(0)); });
    if (outcome == Outcome::done) {
        trace([&] { return (script.has_parameters ? "PrepareSqlStmt BINDOUT: " : "PrepareSqlStmt BIND: ") + text; });
        outcome = prepare(operation, made->statement, script, wide_text);
    }
    if (outcome == Outcome::no_data) return {.statement = nullptr, .is_refused = true};
    if (outcome == Outcome::failed ||
        (!script.has_parameters && !execute(operation, *made, {"PrepareSqlStmt", "'" + text + "'", D_PREPARESQLSTMT(8)}))) {
        operation.give_up(made->statement, D_PREPARESQLSTMT(2));
        return {};
    }
    made->is_executed = !script.has_parameters;
    if (made->is_executed && !commit_execution(connection, made->statement)) return {};
    trace("PrepareSqlStmt end");
    return {.statement = std::move(made)};
}

bool BindSqlStmt(TSCRIPTSTMT* script, const global::TUNIVAL& parameters, TDBCONNECTION& connection, const Caller& caller) {
    if (!script || !script->statement) {
        refuse(connection, "SQL_PREPARE was unsuccessful. BindSqlStmt is aborting", caller);
        return false;
    }
    const Operation operation{connection, caller};
    const Statement& statement = script->statement;
    script->is_executed = false;
    script->rows_in_rowset = 0;
    script->next_row = 1;
    commit_pending_changes(connection);

    const Outcome closed = operation.step(
        {.position = D_BINDSQLSTMT(20), .accept = Accept::with_info, .report = true}, statement,
        [&] { return SQLFreeStmt(statement.handle(), SQL_CLOSE); },
        [] { return std::string("[BindSqlStmt] SQLCloseCursor error"); });
    const InputParameters input{.operation_name = "BindSqlStmt", .values = parameters, .position = D_BINDSQLSTMT(1)};
    if (closed == Outcome::done && BindInParams(script->parameters, input, operation, statement)) {
        if (execute(operation, *script, {"BindSqlStmt", {}, D_BINDSQLSTMT(10), true})) {
            script->is_executed = commit_execution(connection, statement);
        } else {
            undo_changes(connection);
        }
    }
    if (!script->is_executed) drop_buffers(*script);
    return script->is_executed;
}

} // namespace nrstruct_sql
