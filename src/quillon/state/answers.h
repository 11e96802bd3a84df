// Sends answers to those who have made a request, and builds the answers that contain only its result code and error text.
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

// Sends the answers that have the key of a BLOB transfer. The BLOB transfers set this function at start.
inline void (*Send_To_Transfer)(std::int32_t key, m::CMESSAGE& answer) = nullptr;

// Sends an answer. Any thread may call this, but not while it holds a registry's lock.
void Send(Answer answer);

// Why a request is refused, or has failed.
struct Refusal {
    mess32::TRESULTCODE result = mess32::TRESULTCODE::OTHER_ERROR;
    std::int32_t ExtErrorCode = 0;
    std::string text = {};
    bool was_queued = false; // for a worker; the answer to the start of a database transaction shows this
    // Of a browser's request: the object that it could not have.
    std::uint32_t object_id = 0;
    std::string object_name = {};
};

// A refusal that contains the thread's last SQL error.
Refusal After_SQL_Error(mess32::TRESULTCODE result);

// Makes an answer that contains the result of a request. `Status` is CTRANSSTATUS or a class derived from it.
template <class Status>
std::unique_ptr<Status> Status_Answer(std::int32_t transaction_id, const Refusal& refusal,
                                      mess32::TTRANSSTATUS status = mess32::TTRANSSTATUS::TR_ERROR) {
    auto answer = std::make_unique<Status>();
    answer->status = {transaction_id, status, refusal.result, refusal.ExtErrorCode, refusal.text};
    return answer;
}

// Makes the answer to a request of a user's tool. `request` is the header of that request.
Answer Error_Code_Answer(std::uint32_t user, const mess32::THEADER& request, const Refusal& refusal);
inline void CErrCodeResp(std::uint32_t user, const mess32::THEADER& request, const Refusal& refusal) {
    Send(Error_Code_Answer(user, request, refusal));
}

// Sends an error text about the thread's present request to its client, who has asked for such texts. Like an answer, the text
// is dropped if the client's kernel connection has ended.
void Send_Debug_Text(std::int32_t transaction_id, std::string_view text);
// Does the same if `wanted` says that the client has asked for it, and writes a line about it.
void Send_Dbg_Str(std::string_view text, bool wanted, std::int32_t transaction_id);

} // namespace utility
