// Requests that read or replace a BLOB.
#pragma once

#include "messages/m-db/requests.h"
#include "quillon/state/queued_request.h"

namespace utility {

// At start: enters the executor in the request table.
void Set_Blob_Executors();

// The answers of a request with a key go through its transfer (dbblobreadwrite.h). Before each block of a download the worker
// waits until the kernel has taken most of those before it.
void Exec_Blob_Ctrl(Worker& worker, const m::db::CDB_BLOB_CTRLMSG& request, TMSGQUEUEEL& element);

} // namespace utility
