// Statements that are prepared once, then executed with values and read in portions.
#include "quillon/nrstruct_sql/connection.h"
#include "quillon/script/executors.h"
#include "quillon/script/steps.h"

namespace utility {

using mess32::TRESULTCODE;

void Exec_Sql_Prepare(Worker& worker, const m::db::CSQL_PREPARE& request, TMSGQUEUEEL& queued) {
    TOPENHANDLE* const handle = worker.handle();
    if (!handle) return worker.refuse({.result = TRESULTCODE::OBJECT_NOT_FOUND});
    handle->script.reset();
    worker.at(U_SQL_PREPARE(1));
    if (!worker.is_ready_for(*handle, TCONTEXTKIND::SQL_PREPARE))
        return worker.refuse_with_sql_error(TRESULTCODE::QLN_CONNECTION_BROKEN_ERROR);

    const nrstruct_sql::ScriptText script{
        .text = request.Statement, .columns = request.colKinds, .has_parameters = request.bBindIn};
    const Refusal outcome = Prepare_Script(worker, *handle, script, U_SQL_PREPARE(2));
    if (outcome.result != TRESULTCODE::OK) return Refuse_On_Handle(worker, outcome, *handle->Det, queued);
    Answer_Success(worker, request.TransactId);
}

namespace {

// Whether the statement of the handle is lost, because the connection has been closed since it was prepared.
bool is_lost(const TCONDETAIL& con, const TOPENHANDLE& handle) {
    return Is_Not_Open(con) || (handle.script && handle.script->statement.opening() != con.opening);
}

} // namespace

void Exec_Sql_Bindin(Worker& worker, const m::db::CSQL_BINDIN& request, TMSGQUEUEEL&) {
    TOPENHANDLE* const handle = worker.handle();
    if (!handle) return worker.refuse({.result = TRESULTCODE::OBJECT_NOT_FOUND});
    if (is_lost(worker.con, *handle)) return worker.refuse_with_sql_error(TRESULTCODE::QLN_CONNECTION_BROKEN_ERROR);
    worker.set_context(TCONTEXTKIND::SQL_BINDIN, *handle->Det);
    worker.at(U_SQL_BINDIN(1));
    const bool success = BindSqlStmt(handle->script.get(), request.bindValues, worker.con, worker.caller());
    worker.at(U_SQL_BINDIN(2));
    if (!success) return worker.refuse(worker.failure(AfterRepair::broken_connection));
    Answer_Success(worker, request.TransactId);
}

void Exec_Sql_Fetch(Worker& worker, const m::db::CSQL_FETCH& request, TMSGQUEUEEL&) {
    TOPENHANDLE* const handle = worker.handle();
    if (!handle) return worker.refuse({.result = TRESULTCODE::OBJECT_NOT_FOUND});
    if (is_lost(worker.con, *handle)) return worker.refuse_with_sql_error(TRESULTCODE::QLN_CONNECTION_BROKEN_ERROR);
    if (!handle->script) return worker.refuse({.result = TRESULTCODE::QLN_SEQUENCE_ERROR});
    worker.set_context(TCONTEXTKIND::SQL_FETCH, *handle->Det);
    const TSCRIPTROWS fetched = Fetch_Script(worker, *handle, request.MaxRows, U_SQL_FETCH(1));
    if (!fetched.success) return worker.refuse(fetched.outcome);
    Answer_Rows(worker, request.TransactId, fetched.outcome, fetched.rows);
}

} // namespace utility
