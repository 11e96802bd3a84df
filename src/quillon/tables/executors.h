// The executors of the requests on the rows of tables.
#pragma once

#include "messages/m-db/requests.h"
#include "quillon/state/queued_request.h"

namespace utility {

// At start: enters the executors in the request table.
void Set_Table_Executors();

void Exec_Db_Connect(Worker& worker, const m::db::CDB_CONNECTMSG& request, TMSGQUEUEEL& element);
void Exec_Db_Ctrl(Worker& worker, const m::db::CDB_CTRLMSG& request, TMSGQUEUEEL& element);

} // namespace utility
