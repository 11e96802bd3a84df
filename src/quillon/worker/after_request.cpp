#include "quillon/core/log.h"
#include "quillon/nrstruct_sql/connection.h"
#include "quillon/records/db_log.h"
#include "quillon/worker/connection.h"

namespace utility {

using namespace nrstruct_sql;

namespace {

std::string image(bool value) { return value ? "TRUE" : "FALSE"; }

} // namespace

bool WorkerConnection::keeps_result() const {
    if (con.cursor_commit_behavior == SQL_CB_PRESERVE) return false;
    bool has_one = false;
    con.handles.iterate([&](const TOPENHANDLE& handle) {
        has_one = has_one || (handle.script && handle.script->is_executed) || (handle.browser && handle.browser->select);
    });
    return has_one;
}

// A request may have changed the mode for itself alone.
void WorkerConnection::reset_auto_commit() {
    const bool right = con.Task_NTC;
    if (con.auto_commit == right) return;
    Log_Request_Error(con,
                      "AutoCommit is" + image(con.auto_commit) + ", Task_NTC is " + image(right) + ", resetting AutoCommit");
    con.auto_commit = right;
    if (right) {
        Log_Request_Error(con, Commit(con) ? "Extra commit done ok" : "Extra commit done error");
    } else {
        Log_Request_Error(con, "Not doing extra commit due to transactional task");
    }
}

// Databases begin a transaction with every statement, also with one that only reads. Left open on an idle connection, it would
// hold its locks for hours.
void WorkerConnection::end_idle_transaction() {
    if (con.auto_commit && !Is_Not_Open(con) && !keeps_result()) Commit(con);
}

// The first worker that had to repair its connection makes the others look at theirs.
void WorkerConnection::spread_reconnect() {
    std::int32_t generation = seen_generation_;
    if (con.database->reconnect_generation.compare_exchange_strong(generation, generation + 1)) ++generation;
    seen_generation_ = generation;
}

// `after_live` follows the state of a connection that was handed to a request.
void WorkerConnection::become_available(std::string_view label, TCONNECTSTATE after_live) {
    const bool is_usable = !Is_Not_Open(con);
    const bool is_free = con.handles.count() == 0;
    {
        const synchro::Guard guard(con.database->lock);
        if (con.state == TCONNECTSTATE::DIE) return;
        if (con.state == TCONNECTSTATE::LIVE) {
            con.state = after_live;
        } else {
            // What still waits is meant for the connection as it is, so nobody may take it for something else.
            const bool is_available = is_usable && is_free && con.MsgQueue.Length() == 0;
            con.state = is_available ? TCONNECTSTATE::AVAIL : TCONNECTSTATE::NORMAL;
        }
    }
    if (!is_free) return;
    if (is_usable) con.last_error.clear();
    Db_Trace(con, std::string(label) + (is_usable ? " I am available" : " I am available (but broken)"));
}

void WorkerConnection::After_Request() {
    reset_auto_commit();
    end_idle_transaction(); // may be the first to notice that the connection is broken
    if (con.reopened) {
        spread_reconnect();
    } else if ((con.broken || Is_Not_Open(con)) && con.opening != 0 && is_broken()) {
        Log_Request_Error(con, "[A] disconnected, trying to repare ..");
        if (!con.auto_commit) CloseTrans();
        if (repair_repeatedly("[A]", is_permanent(con))) spread_reconnect();
    }
    con.reopened = false;
    con.broken = false;
    become_available("[A]", TCONNECTSTATE::NORMAL);
}

} // namespace utility
