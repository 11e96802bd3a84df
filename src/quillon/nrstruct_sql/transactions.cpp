#include "quillon/nrstruct_sql/transactions.h"

#include <utility>

#include "console/monitors/database_trace.h"
#include "process/threads/last_sql_error.h"
#include "quillon/nrstruct_sql/connection.h"
#include "quillon/nrstruct_sql/diagnostics.h"
#include "quillon/nrstruct_sql/direct.h"
#include "quillon/nrstruct_sql/odbc2_calls.h"
#include "quillon/nrstruct_sql/session_settings.h"
#include "quillon/nrstruct_sql/statement.h"

namespace nrstruct_sql {

namespace {

using sql_3x::utils::SQLTransact;

SQLRETURN roll_back(const TDBCONNECTION& connection) {
    return SQLTransact(connection.environment, connection.handle, SQL_ROLLBACK);
}

// If a session is out of step, its driver may take the rest of an earlier answer for the answer to the next request.
bool may_be_asked(const TDBCONNECTION& connection) { return !connection.is_unusable || !connection.driver.gets_out_of_step; }

// Returns true if the database had ended the transaction: only then can a new one begin. The driver takes the new one for the
// old one, which it believes to be open.
bool begin_if_ended(TDBCONNECTION& connection) {
    Statement statement;
    return connection.driver.ends_transactions_unasked && statement.allocate(connection) == SQL_SUCCESS &&
           SQL_SUCCEEDED(statement.execute(SqlText("BEGIN")));
}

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

struct Ending {
    SQLRETURN result;
    sql_3x::utils::Diagnostics failure = {}; // if the driver has refused to end the transaction
};

// Commits the transaction of a driver that `hides_failed_removals`. In an aborted transaction, the server refuses the savepoint
// and skips the COMMIT. It would execute a COMMIT alone as a ROLLBACK, and the driver does not tell the difference. With a text
// that begins in this way, the driver adds no savepoint of its own, so the server has no more to do than before.
Ending commit_by_text(TDBCONNECTION& connection) {
    static const WideText text("SAVEPOINT quillon; COMMIT");
    SQLHSTMT statement = nullptr;
    Ending commit{SQLAllocHandle(SQL_HANDLE_STMT, connection.handle, &statement)};
    if (SQL_SUCCEEDED(commit.result)) {
        set_time_out(connection, statement); // the same as for the work, so that the driver sends no other one to the server
        commit.result = SQLExecDirectW(statement, text.data(), SQL_NTS);
    }
    if (SQL_SUCCEEDED(commit.result)) {
        commit.result = SQL_SUCCESS; // a remark comes from a trigger that runs at the commit
    } else {
        commit.failure = sql_3x::utils::Get_Error_Text(connection.environment, connection.handle, statement);
        SQLFreeStmt(statement, SQL_CLOSE);
        if (!SQL_SUCCEEDED(roll_back(connection))) connection.is_unusable = true;
    }
    if (statement) SQLFreeHandle(SQL_HANDLE_STMT, statement);
    return commit;
}

Ending send_end(TDBCONNECTION& connection, SQLSMALLINT completion) {
    const Transaction& transaction = connection.transaction;
    // After a simple statement, the driver has sent nothing that could have failed. The other way would then be slower with
    // many busy connections, because the driver manager has one lock for all statements.
    const bool may_be_aborted = transaction.has_work && (transaction.has_removals || !connection.auto_commit);
    if (completion == SQL_COMMIT && connection.driver.hides_failed_removals && may_be_aborted)
        return commit_by_text(connection);
    Ending end{SQLTransact(connection.environment, connection.handle, completion)};
    if (!SQL_SUCCEEDED(end.result))
        end.failure = sql_3x::utils::Get_Error_Text(connection.environment, connection.handle, nullptr);
    return end;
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
    if (!connection.driver.ends_transactions_unasked || had_ended)
        connection.transaction.has_work = connection.transaction.may_have_parts = false;
    return false;
}

// --- transactions that the database has ended

// Asks the server a question to which the answer is 1 if the transaction is still open. No value without an answer.
std::optional<bool> is_still_open(TDBCONNECTION& connection, std::string_view question) {
    Statement statement;
    std::int64_t answer = 0;
    if (MyAllocStmt(connection, statement) != SQL_SUCCESS || !SQL_SUCCEEDED(statement.ask(SqlText(question))))
        return std::nullopt;
    while (statement.columns() == 0 && SQL_SUCCEEDED(SQLMoreResults(statement.handle()))) {
    }
    if (Fetch_Integer(connection, statement, answer) != SQL_SUCCESS) return std::nullopt;
    return answer == 1;
}

// Whether the transaction with the work so far is still open, on a driver that `rolls_back_unasked`. If it has no open
// transaction, it sends a BEGIN together with this query, and the server gives both the same timestamp. The query uses VALUES
// because the driver never turns that into a cursor.
//
// There is no value if there was no work, or no answer. Some errors leave the transaction open, but aborted: the server then
// refuses this query and all others, and the driver would even report a commit as successful. If the query itself is cancelled,
// the driver rolls back. So the transaction is ended here, and the next statement begins a new one.
std::optional<bool> has_kept_transaction(TDBCONNECTION& connection, const std::string& before = {}) {
    std::optional<bool> is_open;
    if (connection.transaction.has_work) {
        is_open = is_still_open(
            connection,
            before + "VALUES (CAST(pg_catalog.transaction_timestamp() <> pg_catalog.statement_timestamp() AS INT))");
    }
    if (!is_open) roll_back(connection);
    return is_open;
}

bool has_driver_rolled_back(TDBCONNECTION& connection) {
    return connection.driver.rolls_back_unasked && !has_kept_transaction(connection).value_or(!connection.transaction.has_work);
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

} // namespace

bool Commit(TDBCONNECTION& connection) { return end_transaction(connection, SQL_COMMIT); }
bool Try_Rollback(TDBCONNECTION& connection) { return end_transaction(connection, SQL_ROLLBACK); }
void Rollback(TDBCONNECTION& connection) { end_transaction(connection, SQL_ROLLBACK); }

void end_empty_transaction(TDBCONNECTION& connection) {
    if (!connection.auto_commit && connection.transaction.is_empty()) Rollback(connection);
}

void roll_back_silently(TDBCONNECTION& connection) {
    if (may_be_asked(connection) && !SQL_SUCCEEDED(roll_back(connection)) && begin_if_ended(connection)) roll_back(connection);
}

bool void_if_lost(TDBCONNECTION& connection) {
    note_rollback(connection);
    if (connection.transaction.before_call) restore_settings(connection); // this tells whether the call has switched the mode
    const bool has_work = connection.transaction.has_work;                // read it before the questions below change it
    const bool is_lost = has_ended_with_error(connection);
    if (is_lost && has_work && !connection.auto_commit) connection.transaction.is_void = true;
    return is_lost || connection.transaction.is_void;
}

void note_failed_execution(TDBCONNECTION& connection) {
    if (connection.driver.rolls_back_unasked && !connection.auto_commit) void_if_lost(connection);
}

void follow_own_end(TDBCONNECTION& connection) {
    begin_if_ended(connection);
    if (connection.auto_commit) return;
    note_rollback(connection);
    if (!connection.driver.rolls_back_unasked) return;
    // PostgreSQL's driver has a savepoint of its own, and would roll back if the text has removed it. It forgets that savepoint
    // when a text begins in this way.
    const std::string forget = "SAVEPOINT quillon; RELEASE quillon; ";
    const std::optional<bool> is_open = has_kept_transaction(connection, forget);
    // If the transaction has not ended, the text has gone back to a savepoint, or has begun another transaction.
    if (!is_open && connection.transaction.has_work) connection.transaction.is_void = true;
    if (is_open == false) connection.transaction.has_work = false;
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

} // namespace nrstruct_sql
