#include "tests/kernel/blob_requests.h"

#include <algorithm>
#include <stdexcept>
#include <typeinfo>
#include <utility>

#include "messages/m/control.h"

namespace stand_in {

using m::db::CDB_BLOB_CTRLMSG;
using m::db::CDB_BLOB_DATAMSG;

namespace {

// The kinds of a transaction's later messages.
constexpr std::uint8_t to_client = 4, to_process = 5, end_to_client = 7, end_to_process = 9;

void require(bool condition, const m::CMESSAGE& message, const char* fault) {
    if (!condition) throw std::runtime_error(std::string(messages::External_Name(message)) + " " + fault);
}

} // namespace

BlobTransfer::BlobTransfer(Kernel& kernel, CDB_BLOB_CTRLMSG request, std::uint8_t kind)
    : kernel_(kernel), TransactId_(next_request()), block_size_(static_cast<std::size_t>(request.blockSize)),
      number_(kernel.begin_transaction(request, kind)) {
    request.ctrlData.TransactId = TransactId_;
    kernel.send(request);
}

void BlobTransfer::send(m::CMESSAGE& message) const {
    if (message.header.transKind == 0) message.header.transKind = to_process;
    message.header.transNr = number_;
    kernel_.send(message);
}

void BlobTransfer::send_block(Bytes block) const {
    CDB_BLOB_DATAMSG message;
    message.data.assign(block.begin(), block.end());
    kernel_.wait_for_room(block.size());
    send(message);
}

std::unique_ptr<m::CMESSAGE> BlobTransfer::next() const {
    return kernel_.wait_for<m::CMESSAGE>([&](const m::CMESSAGE& message) { return message.header.transNr == number_; });
}

std::unique_ptr<m::CTRANSSTATUS> BlobTransfer::answer(const std::function<void(Bytes)>& take) const {
    for (bool has_last_block = false;;) {
        std::unique_ptr<m::CMESSAGE> message = next();
        const m::CMESSAGE& got = *message;
        const bool is_end = typeid(got) == typeid(m::CTRANSSTATUS);
        require(got.header.transKind == (is_end ? end_to_client : to_client), got, "is of the wrong kind of transaction");
        require(got.header.priority == 10, got, "has the wrong priority");
        if (const auto* const block = dynamic_cast<const CDB_BLOB_DATAMSG*>(&got)) {
            require(!has_last_block && block->data.size() <= block_size_, got, "is too much");
            has_last_block = block->data.size() < block_size_;
            if (take) take(block->data);
            continue;
        }
        const auto* const status = dynamic_cast<const m::CTRANSSTATUS*>(&got);
        require(status && status->status.TID == TransactId_, got, "is not the answer");
        require(is_end || has_last_block, got, "has come before the last block");
        return std::unique_ptr<m::CTRANSSTATUS>(static_cast<m::CTRANSSTATUS*>(message.release()));
    }
}

std::size_t BlobTransfer::discard() const {
    std::size_t bytes = 0;
    const auto is_ours = [&](const m::CMESSAGE& message) { return message.header.transNr == number_; };
    while (const auto message = kernel_.next<m::CMESSAGE>({}, is_ours)) {
        if (const auto* const block = dynamic_cast<const CDB_BLOB_DATAMSG*>(message.get())) bytes += block->data.size();
    }
    return bytes;
}

void BlobTransfer::end(mess32::TRESULTCODE result) const {
    m::CTRANSSTATUS message;
    message.header.transKind = end_to_process;
    message.status.TID = TransactId_;
    message.status.result = result;
    send(message);
}

void BlobTransfer::abort() const {
    m::CTRANSABORT message;
    message.header.transKind = end_to_process;
    send(message);
}

std::unique_ptr<m::CTRANSSTATUS> put_blob(Kernel& kernel, CDB_BLOB_CTRLMSG request, Bytes bytes) {
    request.ctrlData.operation = m::db::TDBOPERATION::DB_UPDATE;
    const std::size_t size = request.blockSize == 0 ? bytes.size() : static_cast<std::size_t>(request.blockSize);
    const auto next_block = [&] {
        const Bytes block = bytes.first(std::min(size, bytes.size()));
        bytes = bytes.subspan(block.size());
        return block;
    };
    Bytes block = next_block();
    request.blobData.assign(block.begin(), block.end());
    if (request.blockSize == 0) return ask(kernel, request).message;
    const BlobTransfer transfer(kernel, std::move(request));
    while (block.size() == size) transfer.send_block(block = next_block());
    return transfer.answer();
}

std::unique_ptr<m::CTRANSSTATUS> get_blob(Kernel& kernel, CDB_BLOB_CTRLMSG request, const std::function<void(Bytes)>& take) {
    request.ctrlData.operation = m::db::TDBOPERATION::DB_READ;
    if (request.blockSize == 0) {
        auto answer = ask(kernel, request).message;
        if (const auto* const read = dynamic_cast<const m::db::CDB_ANSREADBLOBMSG*>(answer.get())) take(read->data);
        return answer;
    }
    const BlobTransfer transfer(kernel, std::move(request));
    auto answer = transfer.answer(take);
    if (answer->header.transKind == to_client) transfer.end();
    return answer;
}

std::vector<std::uint8_t> some_bytes(std::size_t count, std::uint32_t seed) {
    std::vector<std::uint8_t> bytes(count);
    for (std::uint8_t *byte = bytes.data(), *const end = byte + count; byte != end; ++byte) {
        seed = seed * 1'664'525 + 1'013'904'223;
        *byte = static_cast<std::uint8_t>(seed >> 24);
    }
    return bytes;
}

} // namespace stand_in
