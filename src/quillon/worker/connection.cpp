#include "quillon/worker/connection.h"

#include <thread>
#include <utility>

#include "foundation/text/numbers/image.h"
#include "process/threads/last_sql_error.h"
#include "quillon/nrstruct_sql/login.h"
#include "quillon/reports/log.h"
#include "quillon/state/answers.h"
#include "quillon/state/db_log.h"
#include "quillon/state/process_state.h"
#include "quillon/state/worker_position.h"
#include "quillon/worker/close.h"
#include "quillon/worker/dbctx.h"

namespace utility {

using nrstruct_sql::Is_Not_Open;

namespace {
constexpr std::string_view transaction_lost = "Transactional connection broken (non-recoverable)";
} // namespace

WorkerConnection::WorkerConnection(std::shared_ptr<TCONDETAIL> its_con)
    : shared_con(std::move(its_con)), con(*shared_con), seen_generation_(con.database->reconnect_generation) {}

void WorkerConnection::begin_request(const TREQUESTFIELDS& fields) {
    sends_debug_ = fields.bSendDebug;
    requester_ = fields.TransactId;
    handle_id_ = fields.Handle;
    con.only_reads = false;
    if (con.auto_commit) con.transaction.has_work = false; // earlier requests have left only results that are still being read
    Retry = true;
    Reopened = false;
}

void WorkerConnection::trace(std::string_view text) const {
    Db_Trace(con, text);
    Send_Dbg_Str(text, sends_debug_, requester_);
}

void WorkerConnection::set_context(TCONTEXTKIND kind, std::int32_t handle_id, const m::db::TOWNER& owner) {
    const bool is_sender = request_ && request_->context.owner == owner;
    const auto context = is_sender ? request_->context.parameters : dbctx::Find_Context(owner);
    if (context_.Set_Db_Context(con, handle_id, kind, owner, context)) return;
    constexpr std::string_view reason = "the session was closed, because it could not get the parameters of its client";
    Log_Request_Error(con, reason);
    threadvalue_errormsg::Set_SQL_Error(0, reason);
    CloseDatabase(con, true);
    con.broken = true;
}

void WorkerConnection::set_context(TCONTEXTKIND kind, const TTRANSDETAIL& handle) {
    con.only_reads = !handle.may_write_now() && handle.kind != THANDLEKIND::TRANSACTION;
    set_context(kind, handle.id, handle.owner);
}

// --- opening

bool WorkerConnection::may_connect() const { return May_Connect(con.parameters()); }

bool WorkerConnection::open(std::string_view text, bool no_report) {
    const TLOGIN login = con.login();
    const bool is_open = OpenDatabase(login.data_source, con, login.user, login.password, text, no_report);
    if (is_open) con.lock_holder = std::nullopt; // a new session has no locks
    if (!is_where_sent()) Retry = false;         // an interrupted request is not repeated in another database
    return is_open;
}

bool WorkerConnection::connect_patiently(std::string_view text) {
    for (std::int32_t failures = 0;;) {
        while (!may_connect()) {
            while (is_off()) { // requests that arrive now are refused immediately
                const auto request = con.queue.next(0);
                if (!request) break;
                refuse_off(*request);
            }
            sleep(pause_while_off);
        }
        bool is_open = false;
        {
            const synchro::Guard guard(con.database->connect_lock);
            is_open = open(text, failures > 0);
        }
        if (is_open) {
            if (failures > 0) Db_Trace(con, "Connected to database, tried" + number::image(failures) + " times");
            return true;
        }
        if (++failures >= 4 && !is_permanent(con)) return false;
        if (failures == 1) Log_Request_Error(con, "error connecting to database");
        sleep(pause_after_failure);
    }
}

bool WorkerConnection::Connect_With_Retries(Attempts attempts, std::string_view text) {
    const bool is_open = attempts == Attempts::once ? may_connect() && open(text, false) : connect_patiently(text);
    if (!is_open) return false;
    Note_Opened(con);
    seen_generation_ = con.database->reconnect_generation;
    set_context(TCONTEXTKIND::INTERNAL_INIT, con.connect_id, context_.owner());
    return true;
}

// --- when the database has moved

bool WorkerConnection::is_logged_in_as(const TDBDEFINITION& definition) const {
    return con.data_source == definition.connection.data_source && con.user == definition.connection.user_name;
}

bool WorkerConnection::is_where_sent() const {
    return con.is_independent() || !request_database_ || is_logged_in_as(*request_database_);
}

bool WorkerConnection::has_begun_transaction() const {
    return transaction() && (con.transaction.has_work || !has_ended_transaction_);
}

// Logs in again. The clients only lose their open results.
void WorkerConnection::log_in_anew() {
    Db_Log(con, std::string(con.name) + "the database has another data source, user or file, logging in anew");
    commit_pending_changes(con);
    CloseDatabase(con, true);
    if (!Connect_With_Retries(Attempts::once, "Reconnect after a new definition")) return;
    con.handles.iterate([&](TOPENHANDLE& handle) { handle.opening = con.opening; });
}

void WorkerConnection::Follow_Database(const TMSGQUEUEEL* request) {
    const auto defined = con.database->definition.get();
    request_database_ = request && request->database ? request->database : defined;
    const bool is_redefined = !is_where_sent() && !is_logged_in_as(*defined) && !has_begun_transaction();
    const bool is_replaced = request && (con.auto_commit || !con.transaction.has_work) && has_replaced_file(con);
    if ((is_redefined || is_replaced) && !Is_Not_Open(con)) log_in_anew();
    if (request && request->kind == TREQUESTKIND::DB_TRANS_OPEN) has_ended_transaction_ = false;
    if (request && request->kind == TREQUESTKIND::DB_TRANS_CONTROL) has_ended_transaction_ = true;
}

void WorkerConnection::sleep(std::chrono::milliseconds time) const {
    const IdleWait waiting(con);
    std::this_thread::sleep_for(time);
}

bool WorkerConnection::is_off() const { return Is_Not_Open(con) && con.parameters().OFF; }

void WorkerConnection::refuse_off(const TMSGQUEUEEL& request) {
    const TOPENHANDLE* const handle = con.handles.find(request.fields().Handle);
    if (handle && handle->Det->Doomed) Close_Transaction(*this, handle->Det->id, true);
    Refuse(request, {.result = mess32::TRESULTCODE::QLN_OFF});
    con.queue.done(request);
}

void WorkerConnection::EmptyOperation() {
    if (keeps_result()) return;
    Db_Trace(con, "EmptyOperation BEG");
    begin_request({});
    con.utility_position = U_EMPTYOPERATION(1);
    Probe_Connection(con, caller());
    con.utility_position = U_NONE;
    con.position = nrstruct_sql::Position::D_NONE;
    Db_Trace(con, "EmptyOperation END");
}

// --- for a request

bool WorkerConnection::repair_closed(std::string_view text) {
    trace(text);
    const bool is_open = repair({});
    trace(is_open ? "Repair successful" : "Repair unsuccessful");
    if (is_open) {
        Reopened = false; // the statements of the request can still be repaired
        threadvalue::SQLERROR_ATTRIBUTE = 0;
        threadvalue_errormsg::SQLERROR_ATTRIBUTE.clear();
    }
    return is_open;
}

const TTRANSDETAIL* WorkerConnection::transaction() const {
    const TOPENHANDLE* const handle = con.handles.find(con.connect_id);
    return handle && handle->Det->kind == THANDLEKIND::TRANSACTION ? handle->Det.get() : nullptr;
}

bool WorkerConnection::is_new() const { return con.opening == 0 || con.state == TCONNECTSTATE::INIT; }

Readiness WorkerConnection::make_ready() {
    if (!con.auto_commit && (Is_Not_Open(con) || !transaction())) {
        trace(transaction_lost);
        return Readiness::lost;
    }
    const bool is_open =
        !Is_Not_Open(con) || (is_new() ? Connect_With_Retries(Attempts::once, con.comment)
                                       : repair_closed("Non-transactional connection broken, trying to repair"));
    return is_open && suits_request() ? Readiness::ready : Readiness::not_opened;
}

// Checks the request after another login. A request for the old database is not executed in the new one. The handle of the
// request gets the columns of the new one.
bool WorkerConnection::suits_request() {
    if (con.auto_commit && !is_where_sent()) {
        threadvalue_errormsg::Set_SQL_Error(0, "the database has moved since the request was sent");
        return false;
    }
    TOPENHANDLE* const handle = con.handles.find(handle_id_);
    return !handle || !handle->columns || !renew_columns || renew_columns(*this, *handle);
}

bool WorkerConnection::is_ready_for(TOPENHANDLE& handle, TCONTEXTKIND kind) {
    if (!con.auto_commit && handle.opening != con.opening) {
        trace(transaction_lost);
        return false;
    }
    if (make_ready() != Readiness::ready) return false;
    handle.opening = con.opening;
    set_context(kind, *handle.Det);
    return true;
}

bool WorkerConnection::is_ready_for_transaction() {
    if (!Is_Not_Open(con)) return true;
    if (is_new()) return Connect_With_Retries(Attempts::once, con.comment);
    ReopenTrans = true;
    const bool is_open = repair_closed("Connection broken, trying to repair");
    ReopenTrans = false;
    return is_open;
}

} // namespace utility
