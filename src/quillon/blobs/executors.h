// The executor of the requests that read or replace a BLOB.
#pragma once

#include "messages/m-db/requests.h"
#include "quillon/state/queued_request.h"

namespace utility {

// At start: enters the executor in the request table.
void Set_Blob_Executors();

// If the request has the key of a transfer, its answers go through that transfer (dbblobreadwrite.h). Before each block of a
// download, the worker waits until the kernel has received most of the earlier blocks.
void Exec_Blob_Ctrl(Worker& worker, const m::db::CDB_BLOB_CTRLMSG& request, TMSGQUEUEEL& element);

} // namespace utility
