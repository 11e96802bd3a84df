// The database connection as its worker thread uses it: this unit opens, checks and repairs the connection, and tells the
// session for which client it works.
//
// Everything here runs on the worker's thread. Executors use it through `Worker` (worker.h).
#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "messages/m-db/requests.h"
#include "quillon/nrstruct_sql/worker_context.h"
#include "quillon/state/queued_request.h"
#include "quillon/state/worker_record.h"
#include "quillon/worker/session_context.h"

namespace utility {

// Whether a new handle can be made on the connection.
enum class Readiness : std::uint8_t {
    ready,
    not_opened, // the thread's last SQL error says why
    lost,       // it is there for a database transaction, and that has ended or is gone with its session
};

// How often the opening of a connection is tried.
enum class Attempts : std::uint8_t {
    once,    // for a request, whose client waits
    several, // four times, and a permanent connection without end
};

// The pauses between two attempts. Only tests change them.
inline std::atomic<std::chrono::milliseconds> pause_after_failure = std::chrono::milliseconds(10'000);
inline std::atomic<std::chrono::milliseconds> pause_while_off = std::chrono::milliseconds(1'000);

// Permanent connections are never closed for idleness, and are repaired without end.
inline bool is_permanent(const TCONDETAIL& con) { return !con.is_independent() && con.number <= con.parameters().PRE; }

class WorkerConnection : public nrstruct_sql::TWORKERCONTEXT {
public:
    explicit WorkerConnection(std::shared_ptr<TCONDETAIL> its_con);
    WorkerConnection(const WorkerConnection&) = delete;
    WorkerConnection& operator=(const WorkerConnection&) = delete;

    const std::shared_ptr<TCONDETAIL> shared_con;
    TCONDETAIL& con; // the same

    // --- for requests

    // Opens a connection that was never open, and repairs one that has been closed. The connection of a database transaction is
    // opened by `is_ready_for_transaction` instead.
    Readiness make_ready();
    // Does the same for a request on a handle, and then sets the context of the handle's client (see below). Returns false when
    // the connection stays closed, and when the session in which the handle's database transaction has worked is lost.
    bool is_ready_for(TOPENHANDLE& handle, TCONTEXTKIND kind);
    // Does the same for a request that begins a database transaction, which has no work to lose yet.
    bool is_ready_for_transaction();

    // From now on, the session works for this client. Call this before the first statement of every request. If the client has
    // sent the request, the session gets the parameters that were declared then. The handle's id is for traces.
    void set_context(TCONTEXTKIND kind, std::int32_t handle_id, const m::db::TOWNER& owner);
    // Does the same for the client of a handle. The SQL layer also learns whether the rest of the request may only read.
    void set_context(TCONTEXTKIND kind, const TTRANSDETAIL& handle);

    // The argument for operations of the SQL layer. Through it they repair a broken connection, at most once in a request. The
    // connection of a database transaction is not repaired.
    nrstruct_sql::Caller caller() { return {.context = this, .debug_message = sends_debug_, .requester = requester_}; }
    // Whether an operation may start again after a repair has interrupted it. This is true at the beginning of each request. If
    // the request has already written something, the operation never starts again, because those changes are lost with the old
    // session.
    bool Retry = true;
    // Whether a repair was tried since the request's statements have begun.
    bool is_repaired() const { return Reopened; }

    // Writes a text to the database's trace and, when the request asks for error texts, sends it to the requester.
    void trace(std::string_view text) const;

    // --- for the thread

    // Opens the connection. While the database is switched off, or the process is standby and has the option /DBSH, this waits;
    // with a single attempt it fails instead. The text says in reports for whom the connection is opened.
    bool Connect_With_Retries(Attempts attempts, std::string_view text);

    // Call this before each request, and with null while there is none. If the database has got another data source, user or
    // file since the login, the connection logs in again. A database transaction that has begun is finished on the old session
    // first, and so are requests that were sent before another definition. But a replaced file gets no more commits.
    void Follow_Database(const TMSGQUEUEEL* request);

    // Whether the connection is closed and its database is switched off. `refuse_off` answers a request then with `QLN_OFF`, or
    // closes the handle if the request is to close one.
    bool is_off() const;
    void refuse_off(const TMSGQUEUEEL& request);

    // Checks this connection after another worker of the database had to repair its own. `is_idle` says that no request is
    // about to be executed.
    void Recheck_Connection(bool is_idle);

    // Executes a small statement that keeps an idle connection open, unless this would end a result that somebody may still
    // read.
    void EmptyOperation();

    // Vacuums the table with the client's parameters when this is due (session_context.h), unless a transaction is open. The
    // thread calls this between two requests, and now and then while there are none.
    void vacuum_if_due();

    // Call this after every request. It repairs a connection that is broken, ends a transaction that the database has begun by
    // itself, and makes the connection available to others.
    void After_Request();

    // --- for the SQL layer

    bool repair(const nrstruct_sql::Statement& failed) override;
    std::string describe() const override;

protected:
    ~WorkerConnection() = default;

    // Begins the next request: from now on, a broken connection can be repaired again.
    void begin_request(const TREQUESTFIELDS& fields);

    TMSGQUEUEEL* request_ = nullptr; // null between requests

private:
    // connection.cpp
    const TTRANSDETAIL* transaction() const; // that is open on the connection; null when there is none
    bool is_new() const;
    bool suits_request();
    bool is_logged_in_as(const TDBDEFINITION& definition) const;
    bool is_where_sent() const; // where the database was when the request came
    bool has_begun_transaction() const;
    void log_in_anew();
    bool may_connect() const;
    bool open(std::string_view text, bool no_report);
    bool connect_patiently(std::string_view text);
    bool repair_closed(std::string_view text);
    void sleep(std::chrono::milliseconds time) const; // with a sign of life before and after it

    // repair.cpp
    void report_closing(std::string_view place) const;
    bool reopen();
    bool repair_repeatedly(std::string_view label, bool as_permanent); // which goes on for as long as it is one
    void CloseTrans();
    bool is_broken();

    // after_request.cpp
    void reset_auto_commit();
    bool keeps_result() const; // that a commit would close, and that somebody may still read
    void end_idle_transaction();
    void spread_reconnect();
    void trace_availability(std::string_view label);

    SessionContext context_;
    bool sends_debug_ = false;
    std::int32_t requester_ = 0;
    std::int32_t handle_id_ = 0; // that the request works on

    bool Reopened = false;
    bool ReopenTrans = false; // a repair may take the connection of a database transaction, too
    std::int32_t seen_generation_;
    std::shared_ptr<const TDBDEFINITION> request_database_; // as it was defined when the request came
    bool has_ended_transaction_ = false;                    // since the client's database transaction was opened
};

// Reads the columns of a handle's table again when they were read with another login than the connection has now. Returns false
// when the database cannot name them; the thread's last SQL error says why. The folder `tables/` sets this function at start.
inline bool (*renew_columns)(WorkerConnection& worker, TOPENHANDLE& handle) = nullptr;

} // namespace utility
