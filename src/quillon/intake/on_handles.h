// Requests on what a client has opened before: they go to the connection of that handle.
//
// A handle that nobody has, or whose worker has just ended, is answered as the class of the request wants it. All run on the
// message-processing thread; a request that is queued or refused is taken from the caller.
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

// Queues the request to the handle's connection, or refuses it with this result when that has just ended.
void Queue_To_Handle(std::unique_ptr<TMSGQUEUEEL>& request, std::shared_ptr<TTRANSDETAIL> handle,
                     mess32::TRESULTCODE otherwise);

// The kernel says that a client's transaction has ended: all that the client has asked for under its id. An open handle is
// closed, once. An opening is refused while it waits for a connection, and the end follows it when it has one.
void On_Trans_Status(const m::CTRANSSTATUS& message);

} // namespace utility
