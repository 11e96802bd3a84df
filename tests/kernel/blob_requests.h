// BLOBs from the side of the process that asks for them. blob_words.h says the same in words.
//
//     m::db::CDB_BLOB_CTRLMSG request; // with its table, row and column
//     request.blockSize = 4096;        // or 0: inside the request and its answer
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

// A transfer, step by step. Any number of threads may have their own.
class BlobTransfer {
public:
    // Sends the request, with a new number, as the beginning of a transaction.
    BlobTransfer(Kernel& kernel, m::db::CDB_BLOB_CTRLMSG request, std::uint8_t kind = 1);

    void send(m::CMESSAGE& message) const; // inside the transaction
    void send_block(Bytes block) const;    // when the process has taken most of those before

    // The next message of the transaction; a std::runtime_error when none comes.
    std::unique_ptr<m::CMESSAGE> next() const;
    // The next one that is no block, with the blocks before it. A std::runtime_error when a message is of the wrong kind of
    // transaction, and when a block is too long or follows a short one.
    std::unique_ptr<m::CTRANSSTATUS> answer(const std::function<void(Bytes block)>& take = nullptr) const;
    // What has come by now is thrown away; gives the bytes of the blocks.
    std::size_t discard() const;

    void end(mess32::TRESULTCODE result = mess32::TRESULTCODE::OK) const; // as the client does
    void abort() const;                                                   // as the kernel does for a client that is gone

private:
    Kernel& kernel_;
    std::int32_t TransactId_;
    std::size_t block_size_;
    std::uint32_t number_;
};

// Both set the request's operation, and give the answer. Without a block size, the bytes of a read are in the answer, too.
std::unique_ptr<m::CTRANSSTATUS> put_blob(Kernel& kernel, m::db::CDB_BLOB_CTRLMSG request, Bytes bytes);
std::unique_ptr<m::CTRANSSTATUS> get_blob(Kernel& kernel, m::db::CDB_BLOB_CTRLMSG request,
                                          const std::function<void(Bytes block)>& take);

// Bytes of all values, in which no block is like another.
std::vector<std::uint8_t> some_bytes(std::size_t count, std::uint32_t seed = 1);

} // namespace stand_in
