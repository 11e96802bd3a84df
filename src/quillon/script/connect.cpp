// Connects a script: it gets a handle for its statements.
#include <memory>
#include <utility>

#include "messages/m-db/answers.h"
#include "quillon/script/executors.h"
#include "quillon/script/steps.h"

namespace utility {

void Exec_Sql_Connect(Worker& worker, const m::db::CSQL_CONNECTMSG& request, TMSGQUEUEEL& queued) {
    const TCONTEXTKIND kind = worker.con.is_independent() ? TCONTEXTKIND::SQL_CONNECT_CS : TCONTEXTKIND::SQL_CONNECT;
    if (!Open_Script_Handle(worker, queued, U_SQL_CONNECT, kind)) return;

    if (request.TransactId == 0) return worker.needs_no_answer();
    auto answer = Status_Answer<m::db::CSQL_ANSCONNECTMSG>(request.TransactId, {.result = mess32::TRESULTCODE::OK},
                                                           mess32::TTRANSSTATUS::TR_SUCCESS);
    answer->TransactId = request.TransactId;
    worker.answer(std::move(answer));
}

} // namespace utility
