// The executors of the requests of browsers and page connections.
#pragma once

#include "messages/m-db/requests.h"
#include "messages/m-o/browser.h"
#include "messages/m-o/values.h"
#include "quillon/state/queued_request.h"

namespace utility {

// At start: enters the executors in the request table.
void Set_Page_Executors();

// --- of an operator's browser
void Exec_Browser_Open(Worker& worker, const m::o::CGETDBP& request, TMSGQUEUEEL& element);
void Exec_Page_Control(Worker& worker, const m::o::CDBPCTRL& request, TMSGQUEUEEL& element);
void Exec_Page_Edit(Worker& worker, const m::o::DBSNV& request, TMSGQUEUEEL& element);
void Exec_Browser_Refresh(Worker& worker, const m::db::CREFRESHTAB& request, TMSGQUEUEEL& element);

// --- of a script's page connection
void Exec_Pg_Connect(Worker& worker, const m::db::CPG_CONNECTMSG& request, TMSGQUEUEEL& element);
void Exec_Pg_Ctrl(Worker& worker, const m::db::CPG_CTRLMSG& request, TMSGQUEUEEL& element);

} // namespace utility
