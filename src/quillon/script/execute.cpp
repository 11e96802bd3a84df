// Statements and stored procedures that are executed immediately, without preparing them first.
#include <algorithm>
#include <cstdint>
#include <limits>
#include <utility>

#include "messages/m-db/answers.h"
#include "quillon/nrstruct_sql/direct.h"
#include "quillon/nrstruct_sql/scripts/procedure_call.h"
#include "quillon/script/executors.h"
#include "quillon/script/steps.h"

namespace utility {

using mess32::TRESULTCODE;
using mess32::TTRANSSTATUS;

namespace {

// Returns the handle after preparing it for a statement that changes data. Returns null if the request has been refused.
TOPENHANDLE* handle_for_writing(Worker& worker, const TMSGQUEUEEL& request, TCONTEXTKIND kind) {
    TOPENHANDLE* const handle = worker.handle();
    if (!handle) {
        worker.refuse({.result = TRESULTCODE::OBJECT_NOT_FOUND});
    } else if (!handle->Det->may_write_now()) {
        Refuse_On_Handle(worker, {.result = TRESULTCODE::EDIT_DISABLE}, *handle->Det, request);
    } else if (!worker.is_ready_for(*handle, kind)) {
        worker.refuse_with_sql_error(TRESULTCODE::QLN_CONNECTION_BROKEN_ERROR);
    } else {
        return handle;
    }
    return nullptr;
}

std::int32_t row_count(std::int64_t rows) {
    return static_cast<std::int32_t>(std::min<std::int64_t>(rows, std::numeric_limits<std::int32_t>::max()));
}

} // namespace

void Exec_Sql_Exec_Direct(Worker& worker, const m::db::CSQL_EXECDIRECT& request, TMSGQUEUEEL& queued) {
    if (!handle_for_writing(worker, queued, TCONTEXTKIND::SQL_EXEC_DIRECT)) return;
    worker.at(U_EXECDIRECT(1));
    const auto executed = ExecDirect(request.Statement, worker.con, worker.caller());
    worker.at(U_EXECDIRECT(2));

    const Refusal outcome = executed.success ? Refusal{.result = TRESULTCODE::OK} : worker.failure(AfterRepair::ordinary_error);
    auto answer = Status_Answer<m::db::CSQL_ANSEXECDIRECT>(
        request.TransactId, outcome, executed.success ? TTRANSSTATUS::TR_SUCCESS : TTRANSSTATUS::TR_ERROR);
    answer->RowCount = executed.success ? row_count(executed.rows) : -1;
    worker.answer(std::move(answer));
}

void Exec_Sql_Exec_Proc(Worker& worker, const m::db::CSQL_EXECPROC& request, TMSGQUEUEEL& queued) {
    if (!handle_for_writing(worker, queued, TCONTEXTKIND::SQL_EXEC_PROC)) return;
    global::TUNIVAL values = request.procParams;
    worker.at(U_EXECPROC(1));
    const bool success = ExecProc(request.Statement, values, worker.con, worker.caller());
    worker.at(U_EXECPROC(2));

    if (success) return Answer_Rows(worker, request.TransactId, {.result = TRESULTCODE::OK}, values);
    Answer_Rows(worker, request.TransactId, worker.failure(AfterRepair::ordinary_error), values, TTRANSSTATUS::TR_ERROR);
}

} // namespace utility
