// Requests that need a connection of a database: they open something, or work without anything open.
//
// The table or database that a request names says which one. What its access right, or a database that is switched off, does
// not allow is refused here. All run on the message-processing thread; a request that is queued or refused is taken from the
// caller.
#pragma once

#include <memory>

#include "quillon/state/queued_request.h"

namespace utility {

// --- of scripts; these two may also ask for a connection of their own, by a connect string

void Forward_Sql_Connect(std::unique_ptr<TMSGQUEUEEL>& request);
void Forward_Sql_Select(std::unique_ptr<TMSGQUEUEEL>& request);
void Forward_Start_Transaction(std::unique_ptr<TMSGQUEUEEL>& request);

// --- on the rows of a table

void Forward_Db_Connect(std::unique_ptr<TMSGQUEUEEL>& request);
void Forward_Pg_Connect(std::unique_ptr<TMSGQUEUEEL>& request);
void Forward_Browser_Open(std::unique_ptr<TMSGQUEUEEL>& request);

// --- on the rows of a table, or on a handle that is open on it: then they go to the handle's connection

void Forward_Db_Ctrl(std::unique_ptr<TMSGQUEUEEL>& request);

// Sends a copy on its way, with the key of the transfer that it belongs to (0 for none) and the file of its upload, if any.
// What the message itself says about these two counts for nothing.
void Forward_Blob_Ctrl(const m::db::CDB_BLOB_CTRLMSG& message, std::int32_t transfer,
                       std::unique_ptr<platform::NamelessFile> upload);

} // namespace utility
