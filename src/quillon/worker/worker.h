// What the executor of a request works with: the request, its handle, the database connection, and the ways to answer.
//
//     void Exec_Sql_Exec_Direct(Worker& worker, const m::db::CSQL_EXECDIRECT& request, TMSGQUEUEEL&) {
//         TOPENHANDLE* const handle = worker.handle();
//         if (!handle) return worker.refuse({.result = TRESULTCODE::OBJECT_NOT_FOUND});
//         if (!worker.is_ready_for(*handle, TCONTEXTKIND::SQL_EXEC_DIRECT))
//             return worker.refuse_with_sql_error(TRESULTCODE::QLN_CONNECTION_BROKEN_ERROR);
//
//         worker.at(U_EXECDIRECT(1));
//         const auto executed = ExecDirect(request.Statement, worker.con, worker.caller());
//         worker.at(U_EXECDIRECT(2));
//         ...
//         worker.answer(std::move(answer));
//     }
//
// Before an executor runs, the thread has set the request's comment and the operation's first position, and has cleared the
// last SQL error. The thread also makes sure that there is exactly one answer. If the executor throws an exception or returns
// without an answer, the request gets the failure answer of its class with `OTHER_ERROR`. After an exception, changes on an
// auto-commit connection that were not committed are rolled back.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>

#include "messages/core/message.h"
#include "quillon/state/answers.h"
#include "quillon/state/worker_position.h"
#include "quillon/worker/connection.h"

namespace utility {

// What an ordinary error counts as when the connection was repaired earlier in the same request.
enum class AfterRepair : std::uint8_t { ordinary_error, broken_connection };

class Worker final : public WorkerConnection {
public:
    using WorkerConnection::WorkerConnection;

    // --- the request that is executed

    const TMSGQUEUEEL& request() const { return *request_; }

    // The open handle that the request names. Null when the handle was closed after the request had been queued.
    TOPENHANDLE* handle() const;

    // Opens a handle on the connection, whose id is the handle's `dbTransId` (0 for an independent one). If a handle with the
    // same id is open on this connection, the new one replaces it. Returns null when the id belongs to another connection or to
    // a database transaction; the executor then refuses the request with `OBJECT_ALLREADY_EXIST`.
    TOPENHANDLE* open_handle(const THANDLEFACTS& facts);

    // An executor that opens a handle only for its own request says so here. The handle is closed when the request has ended,
    // even by an exception. If its id is that of the request, the executor closes it earlier, before the answer: after that,
    // the client may use the id again.
    void owns(const TOPENHANDLE& handle) { own_handle_ = handle.Det->id; }
    void close_own_handle(); // does nothing if there is none

    void at(std::uint8_t position) const { con.utility_position = position; }

    // --- its answer; the first one counts

    // Sends the answer to the kernel, with the request's priority.
    void answer(std::unique_ptr<m::CMESSAGE> message);
    void answer(Answer answer);
    void answer(std::span<Answer> parts); // an answer that consists of several messages
    // Sends the failure answer of the request's class, if it has one.
    void refuse(const Refusal& refusal);
    // Does the same, with the thread's last SQL error in the answer.
    void refuse_with_sql_error(mess32::TRESULTCODE result) { refuse(After_SQL_Error(result)); }
    // The request wants no answer, or gets it from somebody else.
    void needs_no_answer() { is_answered_ = true; }

    // Why a statement has failed, with the thread's last SQL error: `QLN_CONNECTION_BROKEN_ERROR` when the connection is closed
    // now, else `ODBC_ERROR`.
    Refusal failure(AfterRepair after_repair) const;

    // --- for the thread: executes a request, with all that surrounds the executor
    void execute(TMSGQUEUEEL& request);

private:
    void run_executor();
    // Logs an exception and rolls back.
    void guarded(const std::function<void()>& step);

    bool is_answered_ = false;
    std::optional<std::int32_t> own_handle_;
};

} // namespace utility
