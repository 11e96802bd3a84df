// What table tests and requests for a table's columns have in common: each runs on a thread of its own, with connections of
// its own, so it neither waits for a worker nor holds one up. There is no limit to their number.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string_view>

#include "messages/m/roots.h"
#include "quillon/state/answers.h"
#include "quillon/tables/own_connection.h"

namespace utility {

struct TINDEPENDENTKIND {
    std::string_view thread_name;
    std::string_view exception_text; // begins the report of what was raised
};

using MakeAnswer = std::function<std::unique_ptr<m::CTRANSSTATUS>()>;

// Calls `work` on a new thread, and sends the answer that it returns. If it throws an exception, or no thread can be created,
// this is reported, and `failure` makes the answer. Both functions must hold copies of what they need.
void Answer_Independently(const TINDEPENDENTKIND& kind, std::uint32_t priority, MakeAnswer work, MakeAnswer failure);

// Opens a connection to the database, with one attempt, and returns the result of the action on it. Without a connection, the
// result is `OBJECT_NOT_FOUND` for an unknown database and while the process is not active, else `QLN_OFF` or
// `DATABASE_OPEN_ERROR`. It is `OTHER_ERROR` after an exception, which is reported.
mess32::TRESULTCODE Independent_Test(const TINDEPENDENTKIND& kind, std::uint32_t database_id,
                                     const std::function<mess32::TRESULTCODE(OwnConnection&)>& action);

// Makes the answer: a success for `OK`, else an error.
template <class Status>
std::unique_ptr<Status> Independent_Answer(std::int32_t transaction_id, mess32::TRESULTCODE result) {
    using enum mess32::TTRANSSTATUS;
    return Status_Answer<Status>(transaction_id, {.result = result}, result == mess32::TRESULTCODE::OK ? TR_SUCCESS : TR_ERROR);
}

} // namespace utility
