#include "quillon/script/steps.h"

#include <string>
#include <utility>

#include "messages/m-db/answers.h"
#include "quillon/nrstruct_sql/scripts/script_fetch.h"
#include "quillon/reports/access.h"

namespace utility {

using mess32::TRESULTCODE;
using mess32::TTRANSSTATUS;

namespace {

THANDLEFACTS facts_of(const TCONDETAIL& con, const TMSGQUEUEEL& request) {
    const TREQUESTFIELDS fields = request.fields();
    const auto facts = [&](THANDLEKIND kind, std::int32_t dbTransId, std::string name, bool may_write) {
        return THANDLEFACTS{.id = fields.TransactId,
                            .kind = kind,
                            .dbTransId = dbTransId,
                            .table = request.table,
                            .name = std::move(name),
                            .comment = std::string(fields.Comment),
                            .owner = fields.idOwner,
                            .may_write = may_write};
    };
    if (con.is_independent()) {
        return facts(THANDLEKIND::SQL_INDEPENDENT, 0, Masked_Connect_String(con.connect_string), true);
    }
    if (request.table) {
        const auto table = request.table->definition.get();
        return facts(THANDLEKIND::SQL_TABLE, con.connect_id, std::string(table->name()),
                     table->access_right() == TTABLEDEFINITION::read_and_write);
    }
    return facts(THANDLEKIND::SQL_DATABASE, con.connect_id, std::string(con.database->definition.get()->name()), true);
}

} // namespace

TOPENHANDLE* Open_Script_Handle(Worker& worker, const TMSGQUEUEEL& request, const WorkerPositions& positions,
                                TCONTEXTKIND kind) {
    TCONDETAIL& con = worker.con;
    worker.at(positions(con.is_independent() ? 7 : 1));
    const Readiness readiness = worker.make_ready();
    worker.at(positions(con.is_independent() ? 8 : 2));
    if (readiness != Readiness::ready) {
        worker.refuse_with_sql_error(readiness == Readiness::lost ? TRESULTCODE::QLN_CONNECTION_BROKEN_ERROR
                                                                  : TRESULTCODE::DATABASE_OPEN_ERROR);
        return nullptr;
    }

    const int registration = con.is_independent() ? 9 : request.table ? 3 : 5;
    worker.at(positions(registration));
    TOPENHANDLE* const handle = worker.open_handle(facts_of(con, request));
    worker.at(positions(registration + 1));
    if (!handle) worker.refuse({.result = TRESULTCODE::OBJECT_ALLREADY_EXIST});
    // This applies only to this request. The next request begins with the connection's own mode.
    if (con.own_options) con.auto_commit = con.own_options->AutoCommit;
    if (handle) worker.set_context(kind, *handle->Det);
    return handle;
}

Refusal Prepare_Script(Worker& worker, TOPENHANDLE& handle, const nrstruct_sql::ScriptText& script, std::uint8_t position) {
    TCONDETAIL& con = worker.con;
    worker.at(position++);
    // End the present transaction, so that the statement sees what others have committed. If other handles have statements, a
    // commit could close their results. In that case, the last request has already committed as far as possible.
    // If the session has ended since the last request, the preparation reopens it.
    if (con.auto_commit && con.statements.empty() && !Commit(con) && !IsConnectionBroken(con))
        return worker.failure(AfterRepair::ordinary_error);
    worker.at(position++);
    handle.Det->bBindIn = script.has_parameters;

    nrstruct_sql::ScriptText allowed = script;
    allowed.reading_only = !handle.Det->may_write_now() && handle.Det->kind != THANDLEKIND::TRANSACTION;
    worker.at(position++);
    nrstruct_sql::PreparedScript prepared = PrepareSqlStmt(allowed, con, worker.caller());
    worker.at(position);
    if (prepared.is_refused) return {.result = TRESULTCODE::EDIT_DISABLE};
    if (!prepared.statement) return worker.failure(AfterRepair::broken_connection);
    handle.script = std::move(prepared.statement);
    return {.result = TRESULTCODE::OK};
}

TSCRIPTROWS Fetch_Script(Worker& worker, TOPENHANDLE& handle, std::int32_t MaxRows, std::uint8_t position) {
    worker.at(position++);
    nrstruct_sql::FetchedRows fetched =
        FetchSqlStmt(worker.con, handle.script, MaxRows, worker.con.parameters().MR, handle.Det->comment, worker.caller());
    worker.at(position);
    if (!fetched.success) return {.outcome = worker.failure(AfterRepair::ordinary_error)};
    const TRESULTCODE result = fetched.has_more ? TRESULTCODE::TOO_MANY_ROWS_IN_SELECT : TRESULTCODE::OK;
    return {.outcome = {.result = result}, .success = true, .rows = std::move(fetched.rows)};
}

// --- answers

void Answer_Success(Worker& worker, std::int32_t TransactId) {
    worker.answer(Status_Answer<m::CTRANSSTATUS>(TransactId, {.result = TRESULTCODE::OK}, TTRANSSTATUS::TR_SUCCESS));
}

void Answer_Rows(Worker& worker, std::int32_t TransactId, const Refusal& outcome, const global::TUNIVAL& rows,
                 TTRANSSTATUS status) {
    auto answer = Status_Answer<m::db::CDB_ANSREADMSG>(TransactId, outcome, status);
    answer->counter = m::db::CDB_ANSREADMSG::last_block;
    try {
        answer->Rows = global::qln::CBLOB_DBVAL::Set_Value(rows);
    } catch (const errors::Failure&) {
        if (status == TTRANSSTATUS::TR_SUCCESS) throw;
        answer->Rows = global::qln::CBLOB_DBVAL::Set_Value({});
    }
    worker.answer(std::move(answer));
}

void Refuse_On_Handle(Worker& worker, const Refusal& refusal, const TTRANSDETAIL& handle, const TMSGQUEUEEL& request) {
    worker.refuse(refusal);
    if (refusal.result != TRESULTCODE::EDIT_DISABLE || !handle.table) return;
    const TREQUESTFIELDS fields = request.fields();
    const std::string operation = std::string(worker.con.name) + std::string(enumeration::image(request.kind));
    const std::string comment = Connection_Text(worker.con);
    Report_Access_Denied(*worker.con.database,
                         {.prefix = operation,
                          .object_name = handle.name,
                          .comment = comment,
                          .bSendDebug = fields.bSendDebug,
                          .TransactId = fields.TransactId},
                         Need::write, CommentForm::opened_in);
}

} // namespace utility
