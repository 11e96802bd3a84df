// The steps that several executors of script requests have in common.
#pragma once

#include <cstdint>

#include "quillon/nrstruct_sql/scripts/script_statement.h"
#include "quillon/worker/worker.h"
#include "values/global/value.h"

namespace utility {

// Makes the connection ready, and opens a handle on what the request names: a table, a database, or the connection's own
// connect string. Then sets the context of its client. Returns null after a failure; the request has been refused then.
// `positions` are the position codes of the operation; those with the numbers 1 to 10 are for this function.
TOPENHANDLE* Open_Script_Handle(Worker& worker, const TMSGQUEUEEL& request, const WorkerPositions& positions,
                                TCONTEXTKIND kind);

// Prepares a statement for a handle that has none. The connection must be ready. The result is `OK`, or the reason for the
// failure. `EDIT_DISABLE` means that the statement would have changed data, but the handle may only read. `position` is the
// first of four codes.
Refusal Prepare_Script(Worker& worker, TOPENHANDLE& handle, const nrstruct_sql::ScriptText& script, std::uint8_t position);

struct TSCRIPTROWS {
    Refusal outcome; // `OK`, `TOO_MANY_ROWS_IN_SELECT` when the database's limit has left some out, or why it has failed
    bool success = false;
    global::TUNIVAL rows = {};
};
// Reads the next rows of the handle's statement. `position` is the first of two codes.
TSCRIPTROWS Fetch_Script(Worker& worker, TOPENHANDLE& handle, std::int32_t MaxRows, std::uint8_t position);

// --- answers

void Answer_Success(Worker& worker, std::int32_t TransactId);

// Sends an answer with rows, in one block. If there is a value that no block can contain, a success becomes a failure, and a
// failure is sent without the rows.
void Answer_Rows(Worker& worker, std::int32_t TransactId, const Refusal& outcome, const global::TUNIVAL& rows,
                 mess32::TTRANSSTATUS status = mess32::TTRANSSTATUS::TR_SUCCESS);

// Refuses a request on a handle. If the reason is that the handle may not write its table, this is reported, too.
void Refuse_On_Handle(Worker& worker, const Refusal& refusal, const TTRANSDETAIL& handle, const TMSGQUEUEEL& request);

} // namespace utility
