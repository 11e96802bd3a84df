// The database requests that workers execute: one row for each class of message.
//
//     if (const TREQUESTCLASS* known = Find_Request(*message)) {
//         const TREQUESTFIELDS fields = known->fields(*message);
//         if (!Find_Table(fields.DbTableId)) Refuse(*message, {.result = TRESULTCODE::OBJECT_NOT_FOUND});
//     }
//
// The folders with the executors enter them here when the program starts. A request without an executor gets the failure answer
// of its class. Whoever refuses a request chooses the result code.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <typeinfo>
#include <vector>

#include "messages/core/message.h"
#include "messages/m-db/requests.h"
#include "quillon/state/answers.h"
#include "quillon/state/request_kind.h"
#include "quillon/state/worker_position.h"

namespace utility {

struct TMSGQUEUEEL;
class Worker; // the worker's thread, as executors see it (quillon/worker)

using Executor = void (*)(Worker& worker, TMSGQUEUEEL& request);

// The fields that many requests have. A field is 0 or empty if the class does not have it.
struct TREQUESTFIELDS {
    std::int32_t TransactId = 0;   // for the answer
    std::int32_t Handle = 0;       // the open handle that the request works on
    std::uint32_t DbTableId = 0;   // a table; for connects and selects of scripts also a database, or 0
    std::string_view Comment = {}; // inside the request
    bool bSendDebug = false;
    m::db::TOWNER idOwner = {};
};

struct TREQUESTCLASS {
    const std::type_info& message_class;
    TREQUESTKIND kind;
    const WorkerPositions& positions; // the codes of its executor
    TREQUESTFIELDS (*fields)(const m::CMESSAGE& request);
    // Makes the failure answer. There is none if the class or its id wants none, and there are two for the control of a
    // browser.
    std::vector<Answer> (*refuse)(const m::CMESSAGE& request, const Refusal& refusal);
    bool is_traced;  // before and after the executor; the others trace by themselves or not at all
    bool is_counted; // in the statistics
    // It opens a handle with its own number. A direct write or read also opens a handle, but with a number that no client uses.
    bool opens_handle;
    Executor execute = nullptr;
};

// The row of exactly this class; null when no worker executes it.
const TREQUESTCLASS* Find_Request(const std::type_info& message_class);
inline const TREQUESTCLASS* Find_Request(const m::CMESSAGE& message) { return Find_Request(typeid(message)); }

// Enters an executor. Call this at start, before there are workers. Throws a PROGRAM_ERROR for a class that is not in the
// table. See queued_request.h for the form that most executors use.
void Set_Executor(const std::type_info& message_class, Executor executor);

// The traces around the executor: "SQL_FETCH BEG" and "SQL_FETCH END".
std::string Begin_Trace(const TREQUESTCLASS& known, const m::CMESSAGE& request);
std::string End_Trace(const TREQUESTCLASS& known);

// Sends the failure answer of a request that was not queued. Throws a PROGRAM_ERROR for a class that is not in the table.
void Refuse(const m::CMESSAGE& request, const Refusal& refusal);

} // namespace utility
