// A script's select in one request: it connects, prepares, fetches and closes.
#include <memory>

#include "quillon/nrstruct_sql/connection.h"
#include "quillon/script/executors.h"
#include "quillon/script/steps.h"

namespace utility {

using mess32::TRESULTCODE;

namespace {

// The statement may also change data. A requester that gets an error will send the request again, so the commit must be the
// last step.
TSCRIPTROWS select_rows(Worker& worker, const m::db::CSQL_SELECTMSG& request, TOPENHANDLE& handle) {
    const nrstruct_sql::ScriptText script{.text = request.Statement, .columns = request.colKinds, .caller_commits = true};
    const Refusal prepared = Prepare_Script(worker, handle, script, U_SQL_SELECT(13));
    if (prepared.result != TRESULTCODE::OK) return {.outcome = prepared};
    TSCRIPTROWS selected = Fetch_Script(worker, handle, request.MaxRows, U_SQL_SELECT(17));
    handle.script.reset();
    if (!selected.success) {
        undo_changes(worker.con);
    } else if (!commit_changes(worker.con)) {
        return {.outcome = worker.failure(AfterRepair::broken_connection)};
    }
    return selected;
}

} // namespace

void Exec_Sql_Select(Worker& worker, const m::db::CSQL_SELECTMSG& request, TMSGQUEUEEL& queued) {
    const TCONTEXTKIND kind = worker.con.is_independent() ? TCONTEXTKIND::SQL_SELECT_CS : TCONTEXTKIND::SQL_SELECT;
    TOPENHANDLE* const handle = Open_Script_Handle(worker, queued, U_SQL_SELECT, kind);
    if (!handle) return;
    worker.owns(*handle);
    const std::shared_ptr<const TTRANSDETAIL> Det = handle->Det;
    const TSCRIPTROWS selected = select_rows(worker, request, *handle);
    worker.close_own_handle();
    if (!selected.success) return Refuse_On_Handle(worker, selected.outcome, *Det, queued);
    Answer_Rows(worker, request.TransactId, selected.outcome, selected.rows);
}

} // namespace utility
