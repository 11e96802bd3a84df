#include "quillon/nrstruct_sql/scripts/script_statement.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <string>
#include <utility>

#include "foundation/text/numbers/image.h"
#include "foundation/text/order_by.h"
#include "quillon/nrstruct_sql/buffers/parameter_binding.h"
#include "quillon/nrstruct_sql/buffers/spelled_values.h"
#include "quillon/nrstruct_sql/diagnostics.h"
#include "quillon/nrstruct_sql/direct.h"
#include "quillon/nrstruct_sql/odbc2_calls.h"
#include "values/nrcalendar/clock.h"

namespace nrstruct_sql {

namespace {

// Commits an execution. If the commit would close the cursor of its result, it waits until the result has been read.
bool commit_execution(TDBCONNECTION& connection, const TSCRIPTSTMT& script) {
    if (!connection.auto_commit || !script.has_result || script.taken || !ending_closes_cursors(connection))
        return commit_changes(connection);
    connection.transaction.commit_pending = !connection.transaction.rollback_pending;
    return true;
}

// One execution of the statement. The caller reports the driver's errors. If this class itself refuses something, it throws a
// RANGE_ERROR.
class Execution {
public:
    Execution(const Operation& operation, TSCRIPTSTMT& script, std::string_view operation_name, std::string shown_text)
        : operation_(operation), connection_(operation.connection), script_(script), statement_(script.statement),
          operation_name_(operation_name), shown_text_(std::move(shown_text)) {}

    bool run(Position position) {
        script_.taken.reset();
        begin_reading(connection_);
        // A text that is certainly a query cannot be a procedure call.
        if (connection_.driver.calls_block_connection && !script_.is_query) {
            return operation_.execute_whole(
                statement_,
                {.position = position,
                 .error_text = [&](const char*) { return error_text(); },
                 .look = [&](std::int32_t number, SQLRETURN) { return number > 1 || (bind_columns() && take_rows()); }});
        }
        const Outcome outcome = operation_.step(
            {.position = position, .accept = Accept::no_data}, statement_, [&] { return statement_.execute(); },
            [&] { return error_text(); });
        if (outcome == Outcome::failed || !finish() || !bind_columns()) return false;
        // A statement with RETURNING has changed no row. The driver manager would refuse to fetch from its empty result.
        if (outcome == Outcome::no_data && script_.has_result) script_.taken.emplace();
        return true;
    }

private:
    std::string label() const { return "[" + std::string(operation_name_) + "] "; }
    std::string error_text() const { return label() + "Execute: " + shown_text_ + ","; }

    bool finish() const {
        const auto finish = [&] { return statement_.finish(); };
        return operation_.step({}, statement_, finish, [&] { return error_text(); }) == Outcome::done;
    }

    bool bind_columns() {
        const std::size_t columns = statement_.columns();
        script_.has_result = columns > 0;
        if (script_.has_result && columns < script_.columns.size()) {
            throw errors::RANGE_ERROR(label() + "the result has" + number::image(columns) + " columns, but" +
                                      number::image(script_.columns.size()) + " are announced");
        }
        for (std::size_t place = 0; place < script_.columns.size(); ++place) {
            if (bind_column(place) != Outcome::done) return false;
        }
        return !connection_.driver.crashes_on_long_reals || set_rowset_size();
    }

    // The driver returns single texts only while the rowset has one row.
    bool set_rowset_size() const {
        const auto rows = static_cast<SQLULEN>(script_.reals.empty() ? script_.rowset_size : 1);
        const auto set = [&] {
            return SQLSetStmtAttr(statement_.handle(), SQL_ATTR_ROW_ARRAY_SIZE, reinterpret_cast<SQLPOINTER>(rows), 0);
        };
        return operation_.step({}, statement_, set, [&] { return label() + "SQLSetStmtAttr"; }) == Outcome::done;
    }

    Outcome bind_column(std::size_t place) {
        const auto number = static_cast<SQLUSMALLINT>(place + 1);
        const auto bind = [&](const auto& call) {
            return operation_.step({}, statement_, call, [&] { return label() + "SqlBindCol #" + number::image(number); });
        };
        const bool was_real = script_.reals.erase(place) > 0;
        if (connection_.driver.crashes_on_long_reals && script_.columns[place] == global::TCOLUMNKIND::TEXT &&
            Result_Column_Type(number, statement_, connection_.driver) == SQL_DOUBLE) {
            if (place == script_.buffers.size())
                script_.buffers.emplace_back(script_.columns[place], script_.rowset_size, 0, connection_.driver);
            CFETCHDATA& real = script_.reals.emplace(place, CFETCHDATA(global::TCOLUMNKIND::REAL, 1)).first->second;
            return bind([&] { return real.bind(connection_, statement_, number); });
        }
        if (place < script_.buffers.size()) { // an earlier execution has made the buffer
            CFETCHDATA& buffer = script_.buffers[place];
            return bind([&] {
                return was_real ? buffer.bind(connection_, statement_, number)
                                : buffer.bind_again(connection_, statement_, number);
            });
        }
        auto [buffer, outcome] = Bind_Fetch_Column(operation_, statement_,
                                                   {.operation_name = operation_name_,
                                                    .message_tail = shown_text_,
                                                    .position = D_PREPARESQLSTMT(71),
                                                    .kind = script_.columns[place],
                                                    .number = number,
                                                    .result_column = number,
                                                    .rows = script_.rowset_size});
        script_.buffers.push_back(std::move(buffer));
        return outcome;
    }

    // Reads all rows of the result now. Other clients use the connection, too, and a commit is not possible before the last
    // result has been read. So the result cannot wait for the script.
    bool take_rows() {
        if (!script_.has_result) return true;
        script_.taken.emplace();
        const nrcalendar::TTIME time = nrcalendar::Clock();
        const auto fetch = [&] {
            return operation_.step(
                {.accept = Accept::no_data}, statement_, [&] { return Fetch_Script_Rowset(connection_, script_); },
                [&] { return label() + "SQLFetch"; });
        };
        Outcome outcome = script_.buffers.empty() ? Outcome::no_data : fetch();
        for (; outcome == Outcome::done; outcome = fetch()) {
            for (std::int32_t row = 1; std::cmp_less_equal(row, script_.rows_in_rowset); ++row) {
                for (const CFETCHDATA& buffer : script_.buffers)
                    script_.taken->push_back(value_of(buffer.row(row), time, connection_, NullText::not_valid));
            }
        }
        return outcome != Outcome::failed;
    }

    const Operation& operation_;
    TDBCONNECTION& connection_;
    TSCRIPTSTMT& script_;
    const Statement& statement_;
    const std::string_view operation_name_;
    const std::string shown_text_;
};

// Reads the text of a real number in the current row.
SQLRETURN read_text(const TDBCONNECTION& connection, const Statement& statement, SQLUSMALLINT column, const BufferElement& real,
                    const BufferElement& text) {
    constexpr double too_large = 1e250; // the driver can write 300 characters, of which 30 may be decimals
    *text.indicator = SQL_NULL_DATA;
    if (real.is_null()) return SQL_SUCCESS;
    global::TUNIVALELEM value = value_of(real, 0, connection, NullText::not_valid);
    const double number = std::get<double>(value.payload());
    if (std::abs(number) < too_large) {
        return SQLGetData(statement.handle(), column, text.form.c_type, text.value,
                          static_cast<SQLLEN>(text.room) * text.form.element_size, text.indicator);
    }
    put_value(text, global::TUNIVALELEM(global::TUNIVALKIND::TXT, spelled(number), value), connection);
    return SQL_SUCCESS;
}

// Returns `no_data` if the text may only read, but has no result.
Outcome prepare(const Operation& operation, Statement& statement, std::int32_t rowset_size, const ScriptText& script,
                const SqlText& sql) {
    const auto step = [&](Step rules, const char* name, auto&& call) {
        return operation.step(rules, statement, call,
                              [&] { return "[PrepareSqlStmt] " + std::string(name) + ": " + std::string(script.text); });
    };
    Outcome outcome = Outcome::done;
    if (operation.connection.kind != TDATABASEKIND::MSSQL) {
        outcome = step({.position = D_PREPARESQLSTMT(10)}, "SQLSetScrollOptions", [&] {
            return sql_3x::utils::SQLSetScrollOptions(statement.handle(), SQL_CONCUR_READ_ONLY, SQL_SCROLL_FORWARD_ONLY,
                                                      static_cast<SQLUSMALLINT>(rowset_size));
        });
    }
    if (outcome == Outcome::done) {
        const Executions executions = script.has_parameters ? Executions::any : Executions::one;
        // Nothing has been executed yet, so the text can be prepared in another session. A client's transaction cannot continue
        // there.
        outcome = step({.position = D_PREPARESQLSTMT(6), .repair = operation.connection.auto_commit}, "SQLPrepare",
                       [&] { return script.reading_only ? statement.prepare(sql) : statement.prepare(sql, executions); });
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

// Returns false after a failure, which is reported.
bool execute_bound(const Operation& operation, TSCRIPTSTMT& script) try {
    if (Execution(operation, script, "BindSqlStmt", {}).run(D_BINDSQLSTMT(10))) return true;
    operation.report(script.statement);
    return false;
} catch (const errors::Failure& failure) {
    refuse(operation.connection, failure.message(), operation.caller);
    return false;
}

// Called after a failure. The next binding starts with new buffers, and the driver must not keep the addresses of the old ones.
void drop_buffers(TSCRIPTSTMT& script) {
    if (script.statement) {
        SQLFreeStmt(script.statement.handle(), SQL_CLOSE);
        SQLFreeStmt(script.statement.handle(), SQL_UNBIND);
        SQLFreeStmt(script.statement.handle(), SQL_RESET_PARAMS);
    }
    script.taken.reset();
    script.buffers.clear();
    script.reals.clear();
    script.parameters.clear();
}

} // namespace

SQLRETURN Fetch_Script_Rowset(const TDBCONNECTION& connection, TSCRIPTSTMT& script) {
    SQLRETURN result = Fetch_Next_Rowset(connection, script.statement, script.rows_in_rowset, script.row_statuses);
    for (const auto& [place, real] : script.reals) {
        if (!SQL_SUCCEEDED(result)) break;
        result = read_text(connection, script.statement, static_cast<SQLUSMALLINT>(place + 1), real.row(1),
                           script.buffers[place].row(1));
    }
    return result;
}

PreparedScript PrepareSqlStmt(const ScriptText& script, TDBCONNECTION& connection, const Caller& caller) {
    const Operation operation{connection, caller};
    std::string text(script.text);
    if (script.has_parameters) Replace_Par_Markers(text);
    const SqlText sql(text);
    if (script.reading_only && auxutil::May_Have_Second_Statement(text, connection.driver.dialect))
        return {.statement = nullptr, .is_refused = true};
    auto made = std::make_unique<TSCRIPTSTMT>();
    std::ranges::transform(script.columns, std::back_inserter(made->columns), Column_Kind_Of);
    const auto texts = static_cast<std::size_t>(std::ranges::count(made->columns, global::TCOLUMNKIND::TEXT));
    made->rowset_size = Rowset_Size(TSCRIPTSTMT::largest_rowset, texts, connection.driver);
    commit_pending_changes(connection);

    trace_sql(connection,
              [&] { return (script.has_parameters ? "PrepareSqlStmt BINDOUT: " : "PrepareSqlStmt BIND: ") + text; });
    const Outcome outcome = repeat_after_repair([&] {
        const Outcome allocated = operation.allocate(made->statement, "PrepareSqlStmt", D_PREPARESQLSTMT(0));
        return allocated == Outcome::done ? prepare(operation, made->statement, made->rowset_size, script, sql) : allocated;
    });
    if (outcome == Outcome::no_data) return {.statement = nullptr, .is_refused = true};
    if (outcome == Outcome::done && connection.driver.calls_block_connection) made->is_query = made->statement.columns() > 0;
    try {
        if (outcome == Outcome::failed ||
            (!script.has_parameters &&
             !Execution(operation, *made, "PrepareSqlStmt", "'" + text + "'").run(D_PREPARESQLSTMT(8)))) {
            operation.give_up(made->statement, D_PREPARESQLSTMT(2));
            return {};
        }
    } catch (const errors::Failure& failure) {
        refuse(connection, failure.message(), caller);
        made.reset();
        undo_changes(connection);
        return {};
    }
    made->is_executed = !script.has_parameters;
    if (made->is_executed && !script.caller_commits && !commit_execution(connection, *made)) return {};
    trace_sql(connection, "PrepareSqlStmt end");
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
    const bool is_bound = closed == Outcome::done && BindInParams(script->parameters, input, operation, statement);
    if (is_bound && execute_bound(operation, *script)) {
        script->is_executed = commit_execution(connection, *script);
        if (!script->is_executed) drop_buffers(*script);
    } else {
        drop_buffers(*script); // do this first: an open result would prevent the rollback
        if (is_bound) undo_changes(connection);
    }
    return script->is_executed;
}

} // namespace nrstruct_sql
