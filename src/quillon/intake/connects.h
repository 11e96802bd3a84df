// Passes on the requests that need a connection of a database but name no open handle. They open a handle, or work without one.
//
// The table or database in the request says which database is meant. A request is refused here if the access right does not
// allow it, or if the database is switched off. Only the message-processing thread calls these functions. A request that is
// queued or refused is taken from the caller.
#pragma once

#include <memory>

#include "quillon/blobs/dbblobreadwrite.h"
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

// Passes on a copy of the message, with the key of its transfer (0: none) and the file of its upload, if there is one. The
// fields for the key and the upload in the message itself are ignored.
void Forward_Blob_Ctrl(const m::db::CDB_BLOB_CTRLMSG& message, std::int32_t transfer,
                       const dbblobreadwrite::References& first_block, std::unique_ptr<platform::NamelessFile> upload);

} // namespace utility
