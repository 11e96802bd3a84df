#include <thread>
#include <utility>

#include "foundation/memory/rt_util.h"
#include "foundation/text/image.h"
#include "process/arguments.h"
#include "process/threadvalue.h"
#include "quillon/core/log.h"
#include "quillon/records/answers.h"
#include "quillon/records/db_log.h"
#include "quillon/records/process_state.h"
#include "quillon/records/worker_position.h"
#include "quillon/worker/close.h"
#include "quillon/worker/connection.h"

namespace utility {

using nrstruct_sql::Is_Not_Open;

namespace {

bool may_connect(const TCONDETAIL& con) {
    return !con.parameters().OFF && (!arguments::Shared_Database || Process_Is_Active());
}

} // namespace

WorkerConnection::WorkerConnection(std::shared_ptr<TCONDETAIL> its_record)
    : record(std::move(its_record)), con(*record), seen_generation_(con.database->reconnect_generation) {}

void WorkerConnection::begin_request(const TREQUESTFIELDS& fields) {
    sends_debug_ = fields.bSendDebug;
    requester_ = fields.TransactId;
    handle_id_ = fields.Handle;
    Retry = true;
    Reopened = false;
}

void WorkerConnection::trace(std::string_view text) const {
    Db_Trace(con, text);
    Send_Dbg_Str(text, sends_debug_, requester_);
}

void WorkerConnection::set_context(TCONTEXTKIND kind, std::int32_t handle_id, const m::db::TOWNER& owner) {
    context_.Set_Db_Context(con, handle_id, kind, owner);
}

// --- opening

bool WorkerConnection::is_permanent() const { return !con.is_independent() && con.number <= con.parameters().PRE; }

bool WorkerConnection::open(std::string_view text, bool no_report) {
    const TLOGIN login = con.login();
    return OpenDatabase(login.data_source, con, login.user, login.password, text, no_report);
}

bool WorkerConnection::Connect_With_Retries(Attempts attempts, std::string_view text) {
    std::int32_t failures = 0;
    for (;;) {
        if (attempts == Attempts::once) {
            if (!may_connect(con) || !open(text, false)) return false;
            break;
        }
        while (!may_connect(con)) {
            while (is_off()) {
                const auto request = con.MsgQueue.Get(0);
                if (!request) break;
                refuse_off(*request);
            }
            sleep(pause_while_off);
        }
        {
            const synchro::Guard guard(con.database->connect_lock);
            if (open(text, failures > 0)) break;
        }
        if (++failures == 4 && !is_permanent()) return false;
        if (failures == 1) Log_Request_Error(con, "error connecting to database");
        sleep(pause_after_failure);
    }
    if (failures > 0) Db_Trace(con, "Connected to database, tried" + number::image(failures) + " times");
    seen_generation_ = con.database->reconnect_generation;
    set_context(TCONTEXTKIND::INTERNAL_INIT, con.connect_id, context_.owner());
    return true;
}

void WorkerConnection::sleep(std::chrono::milliseconds time) const {
    con.last_alive = rt_util::Now();
    std::this_thread::sleep_for(time);
    con.last_alive = rt_util::Now();
}

bool WorkerConnection::is_off() const { return con.parameters().OFF && Is_Not_Open(con); }

void WorkerConnection::refuse_off(const TMSGQUEUEEL& request) {
    const TOPENHANDLE* const handle = con.handles.find(request.fields().Handle);
    if (handle && handle->Det->Doomed) Close_Transaction(*this, handle->Det->id, true);
    Refuse(request, {.result = mess32::TRESULTCODE::QLN_OFF});
}

void WorkerConnection::EmptyOperation() {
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
        Reopened = false; // what the request is going to do can be repaired again
        threadvalue::SQLERROR_ATTRIBUTE = 0;
        threadvalue_errormsg::SQLERROR_ATTRIBUTE.clear();
    }
    return is_open;
}

Readiness WorkerConnection::make_ready() {
    if (!Is_Not_Open(con)) return Readiness::ready;
    if (con.opening == 0 || con.state == TCONNECTSTATE::INIT) {
        return Connect_With_Retries(Attempts::once, con.comment) ? Readiness::ready : Readiness::not_opened;
    }
    if (!con.auto_commit) {
        trace("Transactional connection broken (non-recoverable)");
        return Readiness::lost;
    }
    return repair_closed("Non-transactional connection broken, trying to repair") ? Readiness::ready : Readiness::not_opened;
}

bool WorkerConnection::is_ready_for(TOPENHANDLE& handle) {
    if (!con.auto_commit && handle.opening != con.opening) {
        trace("Transactional connection broken (non-recoverable)");
        return false;
    }
    if (make_ready() != Readiness::ready) return false;
    handle.opening = con.opening;
    return true;
}

bool WorkerConnection::is_ready_for_transaction() {
    if (!Is_Not_Open(con) || con.opening == 0 || con.state == TCONNECTSTATE::INIT) return make_ready() == Readiness::ready;
    ReopenTrans = true;
    const bool is_open = repair_closed("Connection broken, trying to repair");
    ReopenTrans = false;
    return is_open;
}

} // namespace utility
