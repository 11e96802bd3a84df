#include "quillon/worker/executors.h"

#include <memory>
#include <string>

#include "messages/m-db/answers.h"
#include "messages/m-o/browser.h"
#include "messages/m/connection.h"
#include "messages/m/roots.h"
#include "quillon/nrstruct_sql/diagnostics.h"
#include "quillon/worker/close.h"
#include "quillon/worker/standby.h"
#include "quillon/worker/worker.h"

namespace utility {

namespace {

using mess32::TRESULTCODE;
using mess32::TTRANSSTATUS;

void close_handle(Worker& worker, const m::CTRANSSTATUS& end, TMSGQUEUEEL&) { Close_Transaction(worker, end.status.TID, true); }

void free_statement(Worker& worker, const m::db::CSQL_CLOSE&, TMSGQUEUEEL&) {
    if (TOPENHANDLE* const handle = worker.handle()) handle->script.reset();
    worker.at(U_SQL_CLOSE(1));
}

void set_auto_refresh(Worker& worker, const m::o::CCHANGEBROWSERAUTOREFRESH& wish, TMSGQUEUEEL&) {
    if (TOPENHANDLE* const browser = worker.handle()) browser->Det->auto_refresh = wish.auto_refresh;
}

void open_transaction(Worker& worker, const m::db::CSTARTDBTRANSACTION& request, TMSGQUEUEEL&) {
    if (worker.con.state == TCONNECTSTATE::INIT) worker.at(U_TRANS_OPEN(1));
    if (!worker.is_ready_for_transaction()) return worker.refuse_with_sql_error(TRESULTCODE::DATABASE_OPEN_ERROR);
    worker.at(U_TRANS_OPEN(2));
    worker.con.auto_commit = false;
    worker.at(U_TRANS_OPEN(3));
    const TOPENHANDLE* const transaction =
        worker.open_handle({.id = request.TransactId,
                            .kind = THANDLEKIND::TRANSACTION,
                            .dbTransId = request.TransactId,
                            .name = std::string(worker.con.database->definition.get()->name()),
                            .comment = request.Comment,
                            .owner = request.idOwner});
    worker.at(U_TRANS_OPEN(4));
    if (!transaction) return worker.refuse({.result = TRESULTCODE::OBJECT_ALLREADY_EXIST});
    worker.set_context(TCONTEXTKIND::DB_TRANS_OPEN, *transaction->Det);
    if (nrstruct_sql::Is_Not_Open(worker.con)) { // this has failed, and has ended the session
        worker.owns(*transaction);
        return worker.refuse_with_sql_error(TRESULTCODE::DATABASE_OPEN_ERROR);
    }
    trace_sql(worker.con, "Trans Open:" + request.Comment);

    const Refusal success{.result = TRESULTCODE::OK};
    auto answer = Status_Answer<m::db::CSTARTDBTRANSACTIONANS>(request.TransactId, success, TTRANSSTATUS::TR_SUCCESS);
    answer->TransactId = request.TransactId;
    worker.answer(std::move(answer));
}

void go_standby(Worker& worker, const m::CCHANGERDSTATUS&, TMSGQUEUEEL&) { Go_Standby(worker); }

} // namespace

void Set_Worker_Executors() {
    Set_Executor<m::CTRANSSTATUS, close_handle>();
    Set_Executor<m::db::CSQL_CLOSE, free_statement>();
    Set_Executor<m::o::CCHANGEBROWSERAUTOREFRESH, set_auto_refresh>();
    Set_Executor<m::db::CSTARTDBTRANSACTION, open_transaction>();
    Set_Executor<m::CCHANGERDSTATUS, go_standby>();
}

} // namespace utility
