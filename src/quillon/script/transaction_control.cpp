// The commit and the rollback of a database transaction, and the refresh of the browsers after it.
#include <string>

#include "foundation/text/numbers/image.h"
#include "quillon/nrstruct_sql/connection.h"
#include "quillon/nrstruct_sql/diagnostics.h"
#include "quillon/reports/refresh.h"
#include "quillon/script/executors.h"
#include "quillon/script/steps.h"
#include "quillon/state/db_log.h"

namespace utility {

using m::db::TDBTRANSCONTROL;
using mess32::TRESULTCODE;

namespace {

void trace_result(const TCONDETAIL& con, const char* label, bool success, const TTRANSDETAIL& transaction) {
    trace_sql(con, [&] { return label + std::string(success ? "(TRUE):" : "(FALSE):") + transaction.comment; });
}

// Refreshes the browsers of all tables that the transaction has changed.
void refresh_others(Worker& worker, const TTRANSDETAIL& transaction) {
    worker.at(U_TRANS_CONTROL(3));
    const TCOMMITREFRESH refreshed = Refresh_After_Commit(worker.con, "Triggered by commit of " + transaction.comment);
    worker.at(U_TRANS_CONTROL(5));
    if (refreshed.tables == 0) return;
    Db_Trace(worker.con, "DB_TRANS_COMMIT refreshed" + number::image(refreshed.tables) + " table(s) with" +
                             number::image(refreshed.refreshes) + " refresh(s)");
}

// Tells the page connections whether their edits are valid. They show their own edits until these are rolled back.
void tell_page_connections(TCONDETAIL& con, bool is_committed) {
    con.handles.iterate([&](TOPENHANDLE& handle) {
        if (!handle.browser) return;
        is_committed ? handle.browser->after_commit() : handle.browser->after_rollback(con.driver.rollback_closes_cursors);
    });
}

bool commit(Worker& worker, const TTRANSDETAIL& transaction) {
    Db_Trace(worker.con, "DB_TRANS_COMMIT BEG");
    worker.at(U_TRANS_CONTROL(1));
    const bool success = Commit(worker.con);
    tell_page_connections(worker.con, success);
    worker.at(U_TRANS_CONTROL(2));
    trace_result(worker.con, "Trans Commit ", success, transaction);
    if (success) {
        refresh_others(worker, transaction);
    } else {
        worker.set_context(TCONTEXTKIND::ROLLBACK, transaction);
    }
    Db_Trace(worker.con, "DB_TRANS_COMMIT END");
    return success;
}

bool roll_back(Worker& worker, const TTRANSDETAIL& transaction) {
    Db_Trace(worker.con, "DB_TRANS_ROLLBACK BEG");
    worker.at(U_TRANS_CONTROL(6));
    const bool success = Try_Rollback(worker.con);
    tell_page_connections(worker.con, false);
    worker.set_context(TCONTEXTKIND::ROLLBACK, transaction);
    worker.at(U_TRANS_CONTROL(7));
    trace_result(worker.con, "Trans Rollback ", success, transaction);
    Db_Trace(worker.con, "DB_TRANS_ROLLBACK END");
    return success;
}

// For a handle outside a database transaction. Each of its requests has already committed its changes, so a commit has nothing
// to do, and a rollback is impossible. Other clients use the connection, too.
void control_without_transaction(Worker& worker, const m::db::CDBTRANSACTIONCONTROL& request) {
    if (request.control == TDBTRANSCONTROL::DBTRANS_COMMIT) return Answer_Success(worker, request.TransactId);
    worker.refuse({.result = TRESULTCODE::OBJECT_NOT_FOUND});
}

} // namespace

void Exec_Commit_Rollback(Worker& worker, const m::db::CDBTRANSACTIONCONTROL& request, TMSGQUEUEEL&) {
    const TOPENHANDLE* const named = worker.handle();
    if (!named) return worker.refuse({.result = TRESULTCODE::OBJECT_NOT_FOUND});
    const bool is_member = named->Det->is_in_transaction(); // the request is meant for the transaction of this handle
    if (!is_member && named->Det->kind != THANDLEKIND::TRANSACTION) return control_without_transaction(worker, request);
    const TOPENHANDLE* const transaction = is_member ? worker.con.handles.find(named->Det->dbTransId) : named;
    if (!transaction) return worker.refuse({.result = TRESULTCODE::OBJECT_NOT_FOUND});
    const bool is_lost = Is_Not_Open(worker.con) || transaction->opening != worker.con.opening;
    if (is_lost) return worker.refuse_with_sql_error(TRESULTCODE::QLN_CONNECTION_BROKEN_ERROR);
    bool success = false;
    switch (request.control) {
    case TDBTRANSCONTROL::DBTRANS_COMMIT: success = commit(worker, *transaction->Det); break;
    case TDBTRANSCONTROL::DBTRANS_ROLLBACK: success = roll_back(worker, *transaction->Det); break;
    default: throw errors::RANGE_ERROR("no such control of a database transaction");
    }
    if (!success) return worker.refuse_with_sql_error(TRESULTCODE::ODBC_ERROR);
    Answer_Success(worker, request.TransactId);
}

} // namespace utility
