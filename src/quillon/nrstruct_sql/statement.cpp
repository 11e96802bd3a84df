#include "quillon/nrstruct_sql/statement.h"

#include <algorithm>

#include "base/checked.h"
#include "foundation/text/order_by.h"
#include "process/threads/last_sql_error.h"
#include "quillon/nrstruct_sql/buffers/column_kinds.h"
#include "quillon/nrstruct_sql/diagnostics.h"
#include "quillon/nrstruct_sql/direct.h"
#include "quillon/nrstruct_sql/odbc2_calls.h"
#include "quillon/nrstruct_sql/procedures.h"
#include "quillon/nrstruct_sql/session_settings.h"

namespace nrstruct_sql {

namespace {

// Whether the text is a single statement on rows, without "$1". Other texts can give a different result if they are not
// prepared.
bool is_plain(std::string_view text) {
    std::string beginning(text.substr(std::min(text.find_first_not_of(" \t\r\n("), text.size()), 6));
    for (char& letter : beginning) letter = static_cast<char>(letter & ~0x20); // capitals
    constexpr std::string_view words[] = {"SELECT", "WITH", "INSERT", "UPDATE", "DELETE"};
    return std::ranges::any_of(words, [&](std::string_view word) { return beginning.starts_with(word); }) &&
           text.find('$') == std::string_view::npos && !auxutil::May_Have_Second_Statement(text, sql_text::Dialect::postgresql);
}

// If a text is not prepared, the driver sends its savepoint and the text together. If the server cannot parse them, it executes
// neither, and the transaction's earlier work is lost.
bool syntax_error_loses_work(const TDBCONNECTION& connection) {
    return connection.driver.syntax_error_rolls_back && !connection.auto_commit;
}

std::string state_of(const Statement& failed) {
    return sql_3x::utils::Get_Error_Text(nullptr, nullptr, failed.handle()).text.substr(1, 5);
}

} // namespace

SqlText::SqlText(std::string_view text) : text_(text), wide_(text) {
    if (text.find('\0') != std::string_view::npos) throw errors::RANGE_ERROR("an SQL text with the character U+0000");
}

// --- the owner of a handle

Statement& Statement::operator=(Statement&& other) noexcept {
    if (this == &other) return *this;
    free();
    connection_ = std::exchange(other.connection_, nullptr);
    handle_ = std::exchange(other.handle_, nullptr);
    opening_ = std::exchange(other.opening_, 0);
    may_be_on_server_ = std::exchange(other.may_be_on_server_, false);
    text_ = std::exchange(other.text_, {});
    if (connection_) std::ranges::replace(connection_->statements, &other, this);
    return *this;
}

SQLRETURN Statement::allocate(TDBCONNECTION& connection) {
    free();
    connection.statements.reserve(connection.statements.size() + 1); // so that nothing can throw before the handle has an owner
    const SQLRETURN result = SQLAllocHandle(SQL_HANDLE_STMT, connection.handle, &handle_);
    if (!SQL_SUCCEEDED(result)) {
        handle_ = nullptr;
        return result;
    }
    connection_ = &connection;
    opening_ = connection.opening;
    connection.statements.push_back(this);
    return result;
}

void Statement::free() {
    if (!handle_) return;
    if (may_be_on_server_) connection_->transaction.has_removals = true;
    SQLFreeStmt(handle_, SQL_CLOSE); // without this, PostgreSQL's driver leaks memory after a failed execution
    SQLFreeHandle(SQL_HANDLE_STMT, handle_);
    forget();
}

void Statement::forget() {
    text_ = {};
    may_be_on_server_ = false;
    handle_ = nullptr;
    std::erase(std::exchange(connection_, nullptr)->statements, this);
}

SQLRETURN Statement::send(const SqlText& sql, decltype(&SQLPrepare) narrow, decltype(&SQLPrepareW) wide) const {
    const DriverFacts& driver = connection_->driver;
    if (driver.hangs_in_client_copy && copies_through_client(sql.text_)) {
        text_.hidden_error = {threadvalue::first_own_error, "COPY from STDIN or to STDOUT is not possible through ODBC"};
        return SQL_ERROR;
    }
    const auto other = other_form(sql.text_);
    text_.is_hidden = other.has_value();
    return other ? pass(SqlText(*other), narrow, wide) : pass(sql, narrow, wide);
}

// Returns the text in a form that the driver does not misread; no value if it can stay as it is.
std::optional<std::string> Statement::other_form(const std::string& text) const {
    const DriverFacts& driver = connection_->driver;
    if (driver.knows_two_quotes) return readable_by_driver(text);
    if (text_.effects.begins_with_upkeep && auxutil::May_Have_Second_Statement(text, driver.dialect))
        return "/**/" + keeping_prepared(text).value_or(text);
    if (driver.overlooks_deallocation) return keeping_prepared(text);
    // A text that may only read must stay as it is: the driver has to tell its columns before it is executed. If there are any,
    // it reads them correctly.
    return driver.judges_by_text && !connection_->only_reads ? hidden_from_driver(text) : std::nullopt;
}

SQLRETURN Statement::pass(const SqlText& sql, decltype(&SQLPrepare) narrow, decltype(&SQLPrepareW) wide) const {
    const DriverFacts& driver = connection_->driver;
    if (may_be_on_server_) connection_->transaction.has_removals = true; // of the last text
    if (narrow == SQLPrepare || sql.text_.find('?') != std::string::npos) may_be_on_server_ = true;
    // The driver crashes only if the text is prepared and executed in one step.
    if (narrow == SQLExecDirect && driver.crashes_in_direct_execution && !text_.is_hidden &&
        may_crash_in_direct_execution(sql.text_)) {
        const SQLRETURN prepared = pass(sql, SQLPrepare, SQLPrepareW);
        return SQL_SUCCEEDED(prepared) ? SQLExecute(handle_) : prepared;
    }
    if (driver.lacks_wide_calls) return narrow(handle_, narrow_text(sql.text_), SQL_NTS);
    const std::size_t missing = driver.miscounts_wide_texts ? sql.wide_.miscounted() : 0;
    if (missing == 0) return wide(handle_, sql.wide_.data(), SQL_NTS);
    // The driver counts some characters twice, so it would read beyond the end of the text. The blanks at the end prevent this.
    return wide(handle_, WideText(sql.text_ + std::string(missing, ' ')).data(), SQL_NTS);
}

SQLRETURN Statement::prepare(const SqlText& sql) const {
    if (!handle_) return SQL_INVALID_HANDLE;
    text_ = {.effects = effects_of(sql.text_, connection_->driver.dialect)};
    return send(sql, SQLPrepare, SQLPrepareW);
}

SQLRETURN Statement::prepare(const SqlText& sql, Executions executions) {
    if (!handle_) return SQL_INVALID_HANDLE;
    const DriverFacts& driver = connection_->driver;
    const bool saves_time = executions == Executions::one && driver.prepare_checks_nothing && is_plain(sql.text_) &&
                            !syntax_error_loses_work(*connection_);
    if (!saves_time && !(driver.overlooks_prepared_ends && controls_transaction(sql.text_, driver.dialect)))
        return prepare(sql);
    if (is_dead(*connection_)) return prepare(sql); // this fails, and only a failure here is repaired
    text_ = {.kept = sql, .effects = effects_of(sql.text_, driver.dialect)};
    return SQL_SUCCESS;
}

// Call this before each execution. After it, nobody might know any more what the text has done.
void Statement::note_effects() const {
    TDBCONNECTION& connection = *connection_;
    const Effects& effects = text_.effects;
    if (effects.changes_settings || effects.runs_procedure) connection.settings_changed = true;
    if (effects.locks_tables) connection.has_locked_tables = true;
    if (effects.removes_tables) connection.has_own_end = true;
    if (connection.auto_commit) return;
    if (effects.ends_transaction) connection.has_own_end = true;
    if (effects.sets_savepoint && !connection.transaction.has_work) Exec_Direct_Once(connection, "SELECT 1");
    if (effects.runs_procedure && connection.transaction.has_work && !connection.transaction.before_call)
        connection.transaction.before_call = mark_transaction(connection);
}

void Statement::note_parts() const {
    const DriverFacts& driver = connection_->driver;
    if (driver.dialect == Dialect::postgresql) return; // it undoes everything
    if (driver.dialect == Dialect::sqlite) {           // a part is to stay only after OR FAIL and RAISE(FAIL)
        constexpr std::int32_t constraint = 19, mismatch = 20;
        const std::int32_t error = sql_3x::utils::Get_Error_Text(nullptr, nullptr, handle_).code;
        if (error != constraint && error != mismatch) return;
    }
    connection_->transaction.may_have_parts = true;
}

SQLRETURN Statement::note_result(SQLRETURN executed) const {
    if (executed == SQL_ERROR) {
        note_parts();
        note_failed_execution(*connection_);
    }
    if (!SQL_SUCCEEDED(executed) && executed != SQL_NO_DATA) return executed;
    const bool is_outside = text_.effects.begins_with_upkeep && !text_.is_hidden; // the driver has begun no transaction for it
    if (!is_outside) connection_->transaction.has_work = true;
    if (text_.effects.ends_transaction) follow_own_end(*connection_);
    return executed;
}

SQLRETURN Statement::ask(const SqlText& question) const {
    if (!handle_) return SQL_INVALID_HANDLE;
    text_ = {.effects = effects_of(question.text_, connection_->driver.dialect)};
    return send(question, SQLExecDirect, SQLExecDirectW);
}

SQLRETURN Statement::execute(const SqlText& sql) const {
    if (!handle_) return SQL_INVALID_HANDLE;
    text_ = {.effects = effects_of(sql.text_, connection_->driver.dialect)};
    note_effects();
    return note_result(send(sql, SQLExecDirect, SQLExecDirectW));
}

SQLRETURN Statement::prepare_and_execute(const SqlText& sql) const {
    const SQLRETURN prepared = send(sql, SQLPrepare, SQLPrepareW);
    return SQL_SUCCEEDED(prepared) ? note_result(SQLExecute(handle_)) : prepared;
}

SQLRETURN Statement::execute() const {
    if (!handle_) return SQL_INVALID_HANDLE;
    text_.hidden_error.reset();
    note_effects();
    if (!text_.kept) return note_result(SQLExecute(handle_));
    const SQLRETURN result = note_result(send(*text_.kept, SQLExecDirect, SQLExecDirectW));
    if (result != SQL_ERROR || !has_failed_unprepared()) return result;
    // Nothing has been executed. Prepare the text now, because the driver reports an invalid text with another error message
    // when it was prepared, and scripts know that message.
    SQLFreeStmt(handle_, SQL_CLOSE);
    return prepare_and_execute(*text_.kept);
}

// Whether the execution has failed because the text itself is invalid. In that case, the server cannot describe the text
// either. The server is not asked after an interruption. It is not asked either if a function has raised the error, because the
// function could run again.
bool Statement::has_failed_unprepared() const {
    if (!is_plain(text_.kept->text_)) return false; // this text must not be prepared
    const std::string state = state_of(*this);
    const bool is_the_drivers_own = state.starts_with("07") || state.starts_with("HY");
    if (is_the_drivers_own || state.starts_with("P0") || was_interrupted()) return false;
    const SqlText hidden("/**/" + text_.kept->text_); // with some settings, the driver describes a SELECT itself
    Statement trial;
    SQLSMALLINT columns = 0;
    return MyAllocStmt(*connection_, trial) == SQL_SUCCESS && SQL_SUCCEEDED(trial.prepare(hidden)) &&
           SQLNumResultCols(trial.handle_, &columns) == SQL_ERROR && state_of(trial) == state;
}

bool Statement::was_interrupted() const {
    if (!handle_) return false;
    // The states mean: connection lost, deadlock, no resources, lock timeout, ended by a timeout or an operator, system error.
    constexpr std::string_view states[] = {"08", "40", "53", "55P03", "57", "58"};
    const std::string state = state_of(*this);
    return std::ranges::any_of(states, [&](std::string_view each) { return state.starts_with(each); }) || is_dead(*connection_);
}

SQLRETURN Statement::finish() const {
    // After the success of a procedure, the driver knows the autocommit mode, so the server need not be asked.
    if (text_.effects.runs_procedure && !text_.effects.changes_settings) connection_->settings_changed = false;
    const bool is_right = restore_settings(*connection_);
    if (is_right || !text_.effects.changes_settings) return SQL_SUCCESS; // a ROLLBACK TO can bring an old change back
    text_.hidden_error = {threadvalue::first_own_error,
                          "The character set of a connection cannot be changed, because others use it."};
    return SQL_ERROR;
}

void Statement::find_hidden_error() const { text_.hidden_error = error_of_session(*connection_); }

std::size_t Statement::columns() const {
    SQLSMALLINT columns = 0;
    SQLNumResultCols(handle_, &columns);
    return static_cast<std::size_t>(std::max<SQLSMALLINT>(columns, 0));
}

SQLRETURN Statement::list_columns(const SqlText& catalogue, const SqlText& schema, const SqlText& table) const {
    if (!handle_) return SQL_INVALID_HANDLE;
    const auto call = [&](auto* function, const auto& data_of) {
        const auto data = [&](const SqlText& name) { return name.text_.empty() ? nullptr : data_of(name); };
        const auto length = [](const SqlText& name) { return name.text_.empty() ? SQLSMALLINT{0} : SQLSMALLINT{SQL_NTS}; };
        const SQLRETURN listed = function(handle_, data(catalogue), length(catalogue), data(schema), length(schema),
                                          data_of(table), SQL_NTS, nullptr, 0);
        if (listed == SQL_ERROR) note_failed_execution(*connection_);
        return listed;
    };
    if (connection_->driver.lacks_wide_calls)
        return call(SQLColumns, [](const SqlText& name) { return narrow_text(name.text_); });
    return call(SQLColumnsW, [](const SqlText& name) { return name.wide_.data(); });
}

void set_time_out(const TDBCONNECTION& connection, SQLHSTMT statement) {
    const auto seconds = static_cast<SQLULEN>(std::max(connection.time_out, 0));
    SQLSetStmtAttr(statement, SQL_ATTR_QUERY_TIMEOUT, reinterpret_cast<SQLPOINTER>(seconds), 0);
}

SQLRETURN MyAllocStmt(TDBCONNECTION& connection, Statement& statement) {
    const SQLRETURN result = statement.allocate(connection);
    if (result != SQL_SUCCESS) {
        statement.free();
        connection.last_error = "[MyAllocStmt] SqlAllocStmt";
        connection.broken = true;
        return result;
    }
    set_time_out(connection, statement.handle());
    return SQL_SUCCESS;
}

// --- the steps of an operation

// Such a driver does not pass on the server's warnings, and its own remarks have no number. So a remark with a number of the
// server is an error.
bool Operation::is_remark_an_error(const Statement& statement) const {
    constexpr std::int32_t first_of_server = 1000;
    return connection.driver.calls_errors_remarks && statement &&
           sql_3x::utils::Get_Error_Text(nullptr, nullptr, statement.handle()).code >= first_of_server;
}

bool Operation::has_spoilt_session(const Statement& statement) const {
    const DriverFacts& driver = connection.driver;
    if (Is_Not_Open(connection) || (!driver.gets_out_of_step && !driver.hides_failed_removals)) return false;
    const auto error = sql_3x::utils::Get_Error_Text(connection.environment, connection.handle, statement.handle());
    // Clients can get the same state for names of their own.
    if (driver.hides_failed_removals)
        return error.text.starts_with("(42P05)") && error.text.find("\"_PLAN0x") != std::string::npos;
    // These errors mean: no memory, packet too large, malformed packet, other columns than prepared. After them, the driver
    // stops reading in the middle of the answer.
    constexpr std::int32_t numbers[] = {2008, 2020, 2027, 2057};
    return std::ranges::find(numbers, error.code) != std::end(numbers) || is_from_replica(error);
}

Outcome Operation::after_failure(const Step& rules, const Statement& statement) const {
    if (has_spoilt_session(statement)) connection.is_unusable = true;
    if (rules.repair && caller.context) {
        if (caller.context->repair(statement)) return Outcome::repaired;
        is_reported = !caller.context->Quiet;
    }
    if (rules.report) report(statement);
    return Outcome::failed;
}

void Operation::report(const Statement& statement) const {
    if (!std::exchange(is_reported, true)) Handle_Stmt_Error(connection, statement, caller);
}

Outcome Operation::allocate(Statement& statement, std::string_view name, Position position) const {
    return step(
        {.position = position, .repair = true}, statement, [&] { return MyAllocStmt(connection, statement); },
        [&] { return "[" + std::string(name) + "] SqlAllocStmt"; });
}

bool Operation::execute_whole(const Statement& statement, const WholeExecution& execution) const try {
    SQLRETURN returned = SQL_ERROR;
    Outcome outcome = step(
        {.position = execution.position, .accept = Accept::no_data}, statement,
        [&] {
            returned = execution.text ? statement.execute(*execution.text) : statement.execute();
            if (returned == SQL_NEED_DATA && execution.put_data) {
                returned = execution.put_data();
                if (returned == SQL_ERROR) statement.note_parts();
            }
            return returned;
        },
        [&] { return execution.error_text(""); });
    if (outcome == Outcome::failed) return false;
    if (execution.put_data) connection.transaction.has_work = true; // the execution has ended with the data
    std::int32_t number = 0;
    bool has_columns = false;
    do {
        has_columns = connection.driver.calls_block_connection && statement.columns() > 0;
        if (execution.look && !execution.look(++number, returned)) return false;
        if (!has_columns && connection.driver.expects_too_many_results) break;
        outcome = step(
            {.accept = Accept::no_data}, statement, [&] { return returned = SQLMoreResults(statement.handle()); },
            [&] { return execution.error_text(" (SQLMoreResults)"); });
    } while (outcome == Outcome::done);
    if (outcome == Outcome::failed) return false;
    SQLFreeStmt(statement.handle(), SQL_CLOSE);
    // If a procedure or a compound statement has succeeded, its last result has no columns.
    const Statement::Text& text = statement.text();
    if (has_columns && (text.effects.runs_procedure || text.is_hidden) && connection.driver.hides_later_errors) {
        connection.last_error = execution.error_text(" (SQLMoreResults)");
        statement.find_hidden_error();
        return false;
    }
    outcome = step(
        {}, statement, [&] { return statement.finish(); }, [&] { return execution.error_text(""); });
    if (outcome == Outcome::failed) return false;
    // A procedure can succeed although an error has rolled back the earlier work: it may have caught that error.
    if (connection.transaction.before_call && !execution.is_one_of_many) void_if_lost(connection);
    return true;
} catch (...) { // the caller cannot use a result, and nobody will read the other ones
    if (connection.transaction.before_call) {
        SQLFreeStmt(statement.handle(), SQL_CLOSE);
        void_if_lost(connection);
    }
    throw;
}

bool Operation::free_and_commit(Statement& statement, Position freeing, Position committing) const {
    connection.position = freeing;
    statement.free();
    connection.position = freeing + 1;
    if (!connection.auto_commit) return true;
    connection.position = committing;
    const bool is_committed = commit_changes(connection);
    connection.position = committing + 1;
    return is_committed;
}

bool Operation::admits(std::string_view words) const {
    if (!connection.only_reads || !auxutil::May_Have_Second_Statement(words, connection.driver.dialect)) return true;
    refuse(connection, "a second statement is not allowed where one may only read: " + std::string(words), caller);
    return false;
}

void Operation::give_up(Statement& statement, Position first, Position undoing) const {
    report(statement);
    if (statement) {
        connection.position = first;
        statement.free();
        connection.position = first + 1;
    }
    if (IsConnectionBroken(connection)) {
        connection.position = first + 2;
        CloseDatabase(connection, true, caller);
        connection.position = first + 3;
    } else {
        undo_changes(connection, undoing);
    }
}

SQLRETURN Fetch_Integer(const TDBCONNECTION& connection, const Statement& statement, std::int64_t& value) {
    SQLBIGINT wide = 0;
    SQLINTEGER narrow = 0;
    SQLLEN indicator = SQL_NULL_DATA;
    const auto bind = [&](const BufferForm& form, SQLPOINTER buffer) {
        return SQLBindCol(statement.handle(), 1, form.c_type, buffer, form.element_size, &indicator);
    };
    bool is_wide = !connection.driver.lacks_wide_integers;
    SQLRETURN result = is_wide ? bind(Form_Of(global::TCOLUMNKIND::INT).buffer, &wide) : SQL_ERROR;
    if (result != SQL_SUCCESS) {
        is_wide = false;
        result = bind(narrow_integer, &narrow);
    }
    if (result == SQL_SUCCESS) result = SQLFetch(statement.handle());
    if (result == SQL_SUCCESS && indicator != SQL_NULL_DATA) value = is_wide ? wide : narrow;
    // The driver must not keep these addresses. After a failure, this call would delete the error message; the caller then
    // frees the statement.
    if (result == SQL_SUCCESS) SQLFreeStmt(statement.handle(), SQL_UNBIND);
    return result;
}

// --- statements of the table operations

bool Alloc_And_Prepare(TDBCONNECTION& connection, Statement& statement, const Preparation& preparation, const Caller& caller) {
    const Operation operation{connection, caller};
    std::string text(preparation.text);
    if (!preparation.key_mode && preparation.values.kind() == global::TUNIVALKIND::REC) Replace_Par_Markers(text);
    const SqlText sql(text);
    const auto rowset_size = checked::to<SQLUSMALLINT>(std::max(preparation.rowset_size, 0));

    const Position before_allocation = preparation.position;
    const Position before_preparation = before_allocation + 2;
    const Outcome outcome = repeat_after_repair([&] {
        Outcome step = operation.allocate(statement, preparation.operation, before_allocation);
        if (step == Outcome::done && preparation.max_rows > 0) { // if a driver refuses this, the query only takes longer
            SQLSetStmtAttr(statement.handle(), SQL_ATTR_MAX_ROWS, reinterpret_cast<SQLPOINTER>(SQLLEN{preparation.max_rows}),
                           0);
        }
        if (step == Outcome::done && rowset_size > 1) {
            const auto set_options = [&] {
                return sql_3x::utils::SQLSetScrollOptions(statement.handle(), SQL_CONCUR_READ_ONLY, SQL_SCROLL_FORWARD_ONLY,
                                                          rowset_size);
            };
            step = operation.step({}, statement, set_options, [&] { return connection.last_error; });
        }
        if (step == Outcome::done) {
            step = operation.step(
                {.position = before_preparation, .repair = true}, statement,
                [&] { return statement.prepare(sql, preparation.executions); },
                [&] { return "[" + std::string(preparation.operation) + "] Prepare: " + text; });
        }
        return step;
    });
    if (outcome == Outcome::failed) operation.report(statement);
    return outcome == Outcome::done;
}

} // namespace nrstruct_sql
