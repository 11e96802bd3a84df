// The executors of the SQL requests of scripts, and of the commit and rollback of database transactions.
//
//     CSQL_CONNECTMSG   opens a handle                      CSQL_EXECDIRECT   runs a statement on it
//     CSQL_PREPARE      gives it a statement                CSQL_EXECPROC     calls a procedure
//     CSQL_BINDIN       executes that with values           CSQL_SELECTMSG    does it all for one SELECT
//     CSQL_FETCH        reads its next rows
#pragma once

#include "messages/m-db/requests.h"
#include "quillon/worker/worker.h"

namespace utility {

// Enters all these executors in the request table. Called at start.
void Set_Script_Executors();

void Exec_Sql_Connect(Worker& worker, const m::db::CSQL_CONNECTMSG& request, TMSGQUEUEEL& queued);
void Exec_Sql_Exec_Direct(Worker& worker, const m::db::CSQL_EXECDIRECT& request, TMSGQUEUEEL& queued);
void Exec_Sql_Exec_Proc(Worker& worker, const m::db::CSQL_EXECPROC& request, TMSGQUEUEEL& queued);
void Exec_Sql_Prepare(Worker& worker, const m::db::CSQL_PREPARE& request, TMSGQUEUEEL& queued);
void Exec_Sql_Bindin(Worker& worker, const m::db::CSQL_BINDIN& request, TMSGQUEUEEL& queued);
void Exec_Sql_Fetch(Worker& worker, const m::db::CSQL_FETCH& request, TMSGQUEUEEL& queued);
void Exec_Sql_Select(Worker& worker, const m::db::CSQL_SELECTMSG& request, TMSGQUEUEEL& queued);
void Exec_Commit_Rollback(Worker& worker, const m::db::CDBTRANSACTIONCONTROL& request, TMSGQUEUEEL& queued);

} // namespace utility
