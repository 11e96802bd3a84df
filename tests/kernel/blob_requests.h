// Writes and reads BLOBs as a client of the database process. blob_words.h offers the same as text commands.
//
//     m::db::CDB_BLOB_CTRLMSG request; // with its table, row and column
//     request.blockSize = 4096;        // 0: the bytes are in the request or its answer
//     const auto stored = put_blob(kernel, request, bytes_of(text));
//     const auto read = get_blob(kernel, request, [&](Bytes block) { ... });
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>

#include "tests/kernel/database_requests.h"

namespace stand_in {

using Bytes = std::span<const std::uint8_t>;

// One transfer, for tests that control each of its steps. Several threads can each run a transfer of their own at the same
// time.
class BlobTransfer {
public:
    // Gives the request a new number and sends it as the first message of a transaction.
    BlobTransfer(Kernel& kernel, m::db::CDB_BLOB_CTRLMSG request, std::uint8_t kind = 1);

    void send(m::CMESSAGE& message) const; // as a message of the transaction
    void send_block(Bytes block) const;    // first waits until the process has taken most of the earlier ones

    // Waits for the next message of the transaction. Throws std::runtime_error when none comes.
    std::unique_ptr<m::CMESSAGE> next() const;
    // Waits for the next message that is not a block, and passes the blocks that come before it to `take`. Throws
    // std::runtime_error when a message does not belong at this point of a transfer, for example a block that is too long or
    // that follows a short one.
    std::unique_ptr<m::CTRANSSTATUS> answer(const std::function<void(Bytes block)>& take = nullptr) const;
    // Discards the messages that have arrived so far, and returns the number of bytes in their blocks.
    std::size_t discard() const;

    void end(mess32::TRESULTCODE result = mess32::TRESULTCODE::OK) const; // as the client does
    void abort() const;                                                   // as the kernel does when the client has gone

private:
    Kernel& kernel_;
    std::int32_t TransactId_;
    std::size_t block_size_;
    std::uint32_t number_;
};

// Both functions set the request's operation and return the answer. With the block size 0, the answer to a read also contains
// the bytes.
std::unique_ptr<m::CTRANSSTATUS> put_blob(Kernel& kernel, m::db::CDB_BLOB_CTRLMSG request, Bytes bytes);
std::unique_ptr<m::CTRANSSTATUS> get_blob(Kernel& kernel, m::db::CDB_BLOB_CTRLMSG request,
                                          const std::function<void(Bytes block)>& take);

// Pseudo-random bytes, so that no two blocks are equal.
std::vector<std::uint8_t> some_bytes(std::size_t count, std::uint32_t seed = 1);

} // namespace stand_in
