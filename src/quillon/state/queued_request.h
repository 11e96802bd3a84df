// A request on its way to the worker that executes it.
#pragma once

#include <atomic>
#include <concepts>
#include <cstdint>
#include <memory>
#include <string>

#include "client/connection/send.h"
#include "foundation/clocks/elapsed_time.h"
#include "messages/core/message.h"
#include "platform/files/nameless_file.h"
#include "quillon/state/definitions.h"
#include "quillon/state/handle_registry.h"
#include "quillon/state/request_kind.h"
#include "quillon/state/request_table.h"
#include "quillon/state/worker_record.h"

namespace utility {

// All refreshes that one request or change has caused share one object of this type. When the last refresh is done, the
// destructor answers the requester, so it must not run under a registry's lock. The code that queues the refreshes also holds
// the object. So the answer is sent at once when there is no browser to refresh.
struct TREFRESHBATCH {
    TREFRESHBATCH(std::int32_t transaction_id, std::string its_comment, std::uint32_t answer_priority)
        : TransactId(transaction_id), Comment(std::move(its_comment)), priority(answer_priority) {}
    ~TREFRESHBATCH();
    TREFRESHBATCH(const TREFRESHBATCH&) = delete;
    TREFRESHBATCH& operator=(const TREFRESHBATCH&) = delete;

    const std::int32_t TransactId; // 0: nobody wants an answer
    const std::string Comment;
    const std::uint32_t priority;
    const std::int32_t kernel_connection = client::Request_Connection;
};

struct TCLIENTCONTEXT; // worker/session_context.h

// The parameters that a client had declared at a certain time. They may have changed since then.
struct SentContext {
    m::db::TOWNER owner = {};
    std::shared_ptr<const TCLIENTCONTEXT> parameters = {}; // null if there were none
};

struct TMSGQUEUEEL {
    // A PROGRAM_ERROR for a message that no worker executes.
    explicit TMSGQUEUEEL(std::unique_ptr<m::CMESSAGE> request);

    TREQUESTFIELDS fields() const { return known.fields(*message); }

    const TREQUESTCLASS& known;
    std::unique_ptr<m::CMESSAGE> message;
    TREQUESTKIND kind; // of its class, unless the sender knows better
    std::shared_ptr<TTABLEDETAIL> table;
    // The definitions as they were when the request came. Later definitions do not change what the request means.
    std::shared_ptr<const TDBDEFINITION> database;
    TTABLEDEFINITIONS definitions;                  // of its table, or of its handle's
    SentContext context;                            // of its owner, or of its handle's; empty if no client has sent it
    std::shared_ptr<TTRANSDETAIL> handle;           // the worker looks in its own table whether it is still open
    std::unique_ptr<platform::NamelessFile> upload; // the bytes of a BLOB that has come in blocks
    std::shared_ptr<const TREFRESHBATCH> refresh;
    bool any_connection = false;         // of its pool can execute it, and may take it out of the queue
    std::atomic<bool> has_ended = false; // its client has ended the handle that it is to open
    std::int64_t arrival = rt_util::Now();
    std::int64_t queued = 0;                                     // when it was put into the queue of a worker; 0: never
    std::int32_t kernel_connection = client::Request_Connection; // by which it came, and its answers are sent
};

// Puts the request into the connection's queue and wakes the worker. Returns false when the connection has ended. The caller
// then keeps the request, and must see that its sender gets an answer.
[[nodiscard]] bool Queue_Request(TCONDETAIL& con, std::unique_ptr<TMSGQUEUEEL>& request);

// Sends the failure answer of a request that was queued, or was to be.
void Refuse(const TMSGQUEUEEL& request, const Refusal& refusal);

// Enters an executor that takes the message in its own class into the request table:
//
//     void Exec_Sql_Fetch(Worker& worker, const m::db::CSQL_FETCH& message, TMSGQUEUEEL& request);
//     Set_Executor<m::db::CSQL_FETCH, &Exec_Sql_Fetch>();
template <std::derived_from<m::CMESSAGE> Message, auto executor>
void Set_Executor() {
    Set_Executor(typeid(Message), [](Worker& worker, TMSGQUEUEEL& request) {
        executor(worker, static_cast<const Message&>(*request.message), request);
    });
}

} // namespace utility
