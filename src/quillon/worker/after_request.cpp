// What a worker does after each request, so that the next one finds a working connection.
#include "foundation/text/numbers/image.h"
#include "quillon/nrstruct_sql/connection.h"
#include "quillon/nrstruct_sql/session_settings.h"
#include "quillon/reports/log.h"
#include "quillon/state/db_log.h"
#include "quillon/worker/connection.h"

namespace utility {

using namespace nrstruct_sql;

bool WorkerConnection::keeps_result() const {
    if (!ending_closes_cursors(con)) return false;
    bool has_one = false;
    con.handles.iterate([&](const TOPENHANDLE& handle) {
        has_one = has_one || (handle.script && handle.script->is_executed) || (handle.browser && handle.browser->select);
    });
    return has_one;
}

// Restores the commit mode of the connection, which a request may have changed for itself.
void WorkerConnection::reset_auto_commit() {
    const bool right = con.Task_NTC;
    if (con.auto_commit == right) return;
    Log_Request_Error(con, "AutoCommit is" + std::string(boolean::image(con.auto_commit)) + ", Task_NTC is " +
                               std::string(boolean::image(right)) + ", resetting AutoCommit");
    con.auto_commit = right;
    if (right) {
        Log_Request_Error(con, Commit(con) ? "Extra commit done ok" : "Extra commit done error");
    } else {
        Log_Request_Error(con, "Not doing extra commit due to transactional task");
    }
}

// Databases begin a transaction with every statement, even if it only reads. If the connection then became idle, the
// transaction would hold its locks for hours.
void WorkerConnection::end_idle_transaction() {
    if (con.auto_commit && !Is_Not_Open(con) && !con.is_unusable && !keeps_result()) Commit(con);
}

void WorkerConnection::vacuum_if_due() {
    if (!context_.needs_vacuum(con) || Is_Not_Open(con) || con.is_unusable || is_dead(con)) return;
    if (!con.transaction.is_empty() || keeps_result()) return;
    // Although there is no work to commit, the driver may have begun a transaction.
    if (Commit(con)) context_.vacuum(con);
}

// Called after a repair. The first worker that has repaired its connection makes the others check theirs.
void WorkerConnection::spread_reconnect() {
    std::int32_t generation = seen_generation_;
    if (con.database->reconnect_generation.compare_exchange_strong(generation, generation + 1)) ++generation;
    seen_generation_ = generation;
}

void WorkerConnection::trace_availability(std::string_view label) {
    if (con.handles.count() != 0) return;
    const bool is_usable = !Is_Not_Open(con);
    if (is_usable) con.last_error.clear();
    Db_Trace(con, std::string(label) + (is_usable ? " I am available" : " I am available (but broken)"));
}

void WorkerConnection::After_Request() {
    reset_auto_commit();
    end_idle_transaction(); // this may be the first call that notices a broken connection
    restore_settings(con);  // a client's transaction may continue after a text that has failed
    vacuum_if_due();
    if (con.reopened && !con.is_unusable) {
        spread_reconnect();
    } else if ((con.broken || Is_Not_Open(con)) && con.opening != 0 && is_broken()) {
        Log_Request_Error(con, "[A] disconnected, trying to repare ..");
        if (!con.auto_commit) CloseTrans();
        if (repair_repeatedly("[A]", true)) spread_reconnect();
    }
    con.reopened = false;
    con.broken = false;
    Note_Served(con);
    trace_availability("[A]");
}

} // namespace utility
