// BLOB transfers: the bytes of a large BLOB travel in blocks, inside the transaction that the client's request begins.
//
//     download := request        block* short-block CDB_ANSREADBLOBMSG         the client then ends the transaction
//     upload   := request block* short-block        CTRANSSTATUS               which ends the transaction
//
// A block that is shorter than the request's `blockSize`, or empty, is the last one; an upload's first block is in the request.
// An M.CTRANSSTATUS of either side ends a transfer at any time, and so does the end of the kernel connection.
//
// The blocks of an upload are stored in a nameless file in the current directory, which the worker gets together with the
// request. The request names its transfer by a key, so a worker never finds a transfer that has ended.
#pragma once

#include <cstdint>
#include <memory>

#include "messages/m-db/requests.h"
#include "platform/files/nameless_file.h"
#include "quillon/state/databases.h"
#include "quillon/state/definitions.h"
#include "quillon/state/handle_registry.h"
#include "quillon/state/queued_request.h"

namespace dbblobreadwrite {

// What the numbers in a request referred to when the first block of its upload came. Until the last one comes, the kernel and
// the client can use the same numbers for something else. The upload is refused then.
struct References {
    std::shared_ptr<utility::TTRANSDETAIL> handle; // or the database transaction; null if none was open
    std::shared_ptr<utility::TTABLEDETAIL> table;
    utility::TTABLEDEFINITIONS definitions;
    std::shared_ptr<const utility::TDBDEFINITION> database;
    utility::SentContext context;
};

// Passes a request on to a worker, with the key of its transfer (0: none). The last two arguments are empty unless it is an
// upload in blocks; `upload` contains all of them.
using Forward = void (*)(const m::db::CDB_BLOB_CTRLMSG& request, std::int32_t key, const References& first_block,
                         std::unique_ptr<platform::NamelessFile> upload);

// Starts the unit: registers its debug category, and becomes the function that sends the answers with a key.
void Initialize();

// Handles every BLOB request that arrives. Only the message-processing thread calls this.
void Handle_Request(const m::db::CDB_BLOB_CTRLMSG& request, Forward forward);

// Sends a block or an answer inside the transfer's transaction; with the key 0, outside of any transaction. A plain
// M.CTRANSSTATUS ends the transfer. An answer for a transfer that has ended is dropped. Any thread may call this, but not while
// it holds a lock.
void Blob_Result(std::int32_t key, m::CMESSAGE& answer);

bool Is_Open(std::int32_t key);

} // namespace dbblobreadwrite
