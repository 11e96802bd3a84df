// Answers that say only what became of a request, on their way to who has asked.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "messages/core/message.h"
#include "messages/records/shared_records.h"

namespace utility {

struct Answer {
    std::unique_ptr<m::CMESSAGE> message;
    std::uint32_t priority = mess32::THEADER::default_priority;
    std::uint32_t receiver = 0;  // a process, by its id; 0: the kernel, who knows whose request it was
    std::int32_t TransactId = 0; // in the envelope to a process
    std::int32_t transfer = 0;   // the key of the BLOB transfer that the answer goes through; 0: none
};

// Takes the answers that have a transfer's key; the BLOB transfers fill it at start.
inline void (*Send_To_Transfer)(std::int32_t key, m::CMESSAGE& answer) = nullptr;

// Any thread may send, but not under a registry's lock.
void Send(Answer answer);

// Why a request is refused, or has failed.
struct Refusal {
    mess32::TRESULTCODE result = mess32::TRESULTCODE::OTHER_ERROR;
    std::int32_t ExtErrorCode = 0;
    std::string text = {};
    // Of a browser's request: the object that it could not have.
    std::uint32_t object_id = 0;
    std::string object_name = {};
};

// With the thread's last SQL error.
Refusal After_SQL_Error(mess32::TRESULTCODE result);

// The outcome of a request in an answer's own form; `Status` is CTRANSSTATUS or a descendant.
template <class Status>
std::unique_ptr<Status> Status_Answer(std::int32_t transaction_id, const Refusal& refusal,
                                      mess32::TTRANSSTATUS status = mess32::TTRANSSTATUS::TR_ERROR) {
    auto answer = std::make_unique<Status>();
    answer->status = {transaction_id, status, refusal.result, refusal.ExtErrorCode, refusal.text};
    return answer;
}

// Answers a user's tool: the header is that of its request.
Answer Error_Code_Answer(std::uint32_t user, const mess32::THEADER& request, const Refusal& refusal);
inline void CErrCodeResp(std::uint32_t user, const mess32::THEADER& request, const Refusal& refusal) {
    Send(Error_Code_Answer(user, request, refusal));
}

// An error text about a request, for a client that has asked for them; `wanted` is its wish.
void Send_Dbg_Str(std::string_view text, bool wanted, std::int32_t transaction_id);

} // namespace utility
