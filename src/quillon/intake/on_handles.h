// Passes on the requests that work on an open handle: they go to the connection of that handle.
//
// If the handle is unknown, or its worker has just ended, the request gets the failure answer of its class. Only the
// message-processing thread calls these functions. A request that is queued or refused is taken from the caller.
#pragma once

#include <memory>

#include "messages/m/roots.h"
#include "quillon/state/queued_request.h"

namespace utility {

// --- of scripts

void Forward_Sql_Prepare(std::unique_ptr<TMSGQUEUEEL>& request);
void Forward_Sql_Bindin(std::unique_ptr<TMSGQUEUEEL>& request); // only for a statement that takes parameters
void Forward_Sql_Fetch(std::unique_ptr<TMSGQUEUEEL>& request);
void Forward_Sql_Exec(std::unique_ptr<TMSGQUEUEEL>& request); // a statement or a stored procedure
void Forward_Sql_Close(std::unique_ptr<TMSGQUEUEEL>& request);
void Forward_Transaction_Control(std::unique_ptr<TMSGQUEUEEL>& request);

// --- of browsers and page connections, whose table must still be defined

void Forward_Pg_Ctrl(std::unique_ptr<TMSGQUEUEEL>& request);
void Forward_Browser_Control(std::unique_ptr<TMSGQUEUEEL>& request); // a close always goes through
void Forward_Database_New_Value(std::unique_ptr<TMSGQUEUEEL>& request);
void Forward_Auto_Refresh(std::unique_ptr<TMSGQUEUEEL>& request);

// --- for others

// Queues the request to the handle's connection. If that has just ended, the request is refused with the result `otherwise`.
void Queue_To_Handle(std::unique_ptr<TMSGQUEUEEL>& request, std::shared_ptr<TTRANSDETAIL> handle,
                     mess32::TRESULTCODE otherwise);

// The kernel reports that a client's transaction has ended. So all that the client has requested under this id ends, too. An
// open handle is closed, once. A request to open a handle is refused if it still waits for a connection; if it has one already,
// the closing is queued after it.
void On_Trans_Status(const m::CTRANSSTATUS& message);

} // namespace utility
