// BLOB transfers: the bytes of a large BLOB travel in blocks, inside the transaction that the client's request begins.
//
//     download := request        block* short-block CDB_ANSREADBLOBMSG         the client then ends the transaction
//     upload   := request block* short-block        CTRANSSTATUS               which ends the transaction
//
// A block that is shorter than the request's `blockSize`, or empty, is the last one; an upload's first block is in the request.
// An M.CTRANSSTATUS of either side ends a transfer at any time, and so does the end of the kernel connection.
//
// The blocks of an upload are gathered in a nameless file in the current directory, which goes to the worker with the request.
// The request names its transfer by a key, so a worker never finds one that has ended.
#pragma once

#include <cstdint>
#include <memory>

#include "messages/m-db/requests.h"
#include "platform/files/nameless_file.h"

namespace dbblobreadwrite {

// Takes a request on its way to a worker, with its transfer's key (0: none) and with the file of its upload, if it has one.
using Forward = void (*)(const m::db::CDB_BLOB_CTRLMSG& request, std::int32_t key,
                         std::unique_ptr<platform::NamelessFile> upload);

// Start of the unit: registers its debug category, and takes over the answers that have a key.
void Initialize();

// Every BLOB request that arrives, on the message-processing thread.
void Handle_Request(const m::db::CDB_BLOB_CTRLMSG& request, Forward forward);

// Sends a block or an answer inside the transfer's transaction; with the key 0, outside any. A plain M.CTRANSSTATUS ends the
// transfer, and what comes for one that has ended is dropped. From any thread, under no lock.
void Blob_Result(std::int32_t key, m::CMESSAGE& answer);

bool Is_Open(std::int32_t key);

} // namespace dbblobreadwrite
