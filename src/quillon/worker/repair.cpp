// How a worker detects that its connection is broken, and opens it again.
#include "console/monitors/text_log.h"
#include "quillon/nrstruct_sql/diagnostics.h"
#include "quillon/nrstruct_sql/statement.h"
#include "quillon/reports/handle_listing.h"
#include "quillon/reports/log.h"
#include "quillon/worker/close.h"
#include "quillon/worker/connection.h"

namespace utility {

using namespace nrstruct_sql;

std::string WorkerConnection::describe() const {
    const auto labelled = [](std::string_view label, const std::string& text) {
        return text.empty() ? text : std::string(label) + text;
    };
    if (!con.is_independent()) return labelled("CONN:", Connection_Text(con));
    const TOPENHANDLE* const handle = con.handles.find(handle_id_);
    if (handle && !handle->Det->comment.empty()) return labelled("TRANS:", handle->Det->comment);
    return labelled("LAST:", con.comment);
}

// --- during a request

bool WorkerConnection::repair(const Statement& failed) {
    const auto log = [&](std::string_view text, ConsoleFile file = ConsoleFile::log) {
        if (!Quiet) Log_Request_Error(con, text, file);
    };
    if (!Quiet) {
        Handle_Stmt_Error(con, failed, caller());
    } else if (!con.auto_commit && Get_Diag_Text(con, failed)) {
        void_if_lost(con); // check this now: a second attempt may succeed and hide the loss
    }
    if (Reopened) {
        con.broken = true; // the connection is checked after the request
        return false;
    }
    if (!con.auto_commit && !ReopenTrans) {
        con.broken = true;
        Log_Request_Error(con, "Broken transaction connection detected, not reopening ..");
        if (!con.is_independent()) report_closing("ErrHandler");
        return false;
    }
    if (!con.auto_commit) log("Broken transaction connection detected, reopening ..");
    if (!IsConnectionBroken(con)) {
        log("Connection not broken.");
        return false;
    }
    log("Broken connection detected, reopening ..");
    Reopened = true;
    // The new session does not contain these changes.
    const bool has_written = con.transaction.has_work && !con.transaction.rollback_pending;
    const bool is_open = reopen();
    log(is_open ? "success!" : "failure!", ConsoleFile::debug);
    return is_open && Retry && !has_written;
}

bool WorkerConnection::reopen() {
    con.broken = true;
    CloseDatabase(con, true);
    if (!may_connect() || !open(describe(), Quiet)) return false;
    con.reopened = true;
    set_context(con.is_independent() ? TCONTEXTKIND::ERR_HND_CS : TCONTEXTKIND::ERR_HND, con.connect_id, context_.owner());
    return true;
}

void WorkerConnection::report_closing(std::string_view place) const {
    textlog::Put_Line(textlog::Default_Log(),
                      "->Db " + std::string(con.database->definition.get()->name()) + " " + std::string(con.name) +
                          " closing broken transaction operations (" + std::string(place) + "):",
                      false, false);
    Show_Handles_Of(con);
}

// --- between requests

bool WorkerConnection::repair_repeatedly(std::string_view label, bool as_permanent) {
    const auto log = [&](std::string_view text) { Log_Request_Error(con, std::string(label) + " " + std::string(text)); };
    Quiet = true;
    bool is_open = reopen();
    for (int attempt = 1; !is_open && (attempt < 4 || (as_permanent && is_permanent(con))) && may_connect(); ++attempt) {
        log("error reconnecting");
        sleep(pause_after_failure);
        is_open = reopen();
    }
    Quiet = false;
    if (is_open) log("reconnected");
    return is_open;
}

void WorkerConnection::CloseTrans() {
    const TTRANSDETAIL* const open = transaction();
    if (!open) return;
    report_closing("CloseTrans");
    Close_Transaction(*this, open->id, true);
}

// Checks the connection. In many databases, this begins a transaction, so it is ended again.
bool WorkerConnection::is_broken() {
    if (IsConnectionBroken(con)) return true;
    end_idle_transaction();
    end_empty_transaction(con); // the next client's database transaction would continue it
    return false;
}

void WorkerConnection::Recheck_Connection(bool is_idle) {
    const std::int32_t generation = con.database->reconnect_generation;
    if (generation == seen_generation_) return;
    seen_generation_ = generation;
    if (con.opening == 0) return; // the first request will open it
    Log_Request_Error(con, "[B] checking if disconnected..");
    if (!is_broken()) return;
    Log_Request_Error(con, "[B] disconnected, trying to repare ..");
    if (!con.auto_commit) CloseTrans();
    if (repair_repeatedly("[B]", false)) {
        con.reopened = false; // the other workers know this already
        con.broken = false;
        if (!is_idle) return;
        Note_Served(con);
        trace_availability("[B]");
    } else {
        CloseDatabase(con, true);
    }
}

} // namespace utility
