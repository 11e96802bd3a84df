#include "quillon/worker/worker.h"

#include <cmath>
#include <exception>
#include <string>
#include <string_view>
#include <utility>

#include "base/readable_name.h"
#include "client/connection/send.h"
#include "foundation/clocks/elapsed_time.h"
#include "foundation/text/numbers/image.h"
#include "messages/core/class_registry.h"
#include "process/diagnostics/assertions.h"
#include "process/threads/last_sql_error.h"
#include "quillon/nrstruct_sql/select_statement.h"
#include "quillon/nrstruct_sql/special_statements.h"
#include "quillon/reports/durations.h"
#include "quillon/reports/log.h"
#include "quillon/reports/refresh.h"
#include "quillon/state/db_log.h"
#include "quillon/worker/close.h"
#include "quillon/worker/large_answers.h"

namespace utility {

using mess32::TRESULTCODE;

namespace {

// Called for the old handle when a new one has taken over its id.
void leave_table(const TTRANSDETAIL& handle, const THANDLEFACTS& successor) {
    if (handle.table && handle.browser_mark != successor.browser_mark) Release_Browser_Mark(*handle.table, handle.browser_mark);
    Refresh_After_End(handle);
}

// Notes the handle of the present request if the request has locked tables. They are released when this handle is closed.
void note_table_locks(TCONDETAIL& con, std::int32_t handle) {
    if (std::exchange(con.has_locked_tables, false)) con.lock_holder = handle;
}

// Whether the request was an `UNLOCK TABLES` alone, and has succeeded.
bool has_unlocked_tables(const m::CMESSAGE& request) {
    const auto* const script = dynamic_cast<const m::db::CSQL_EXECDIRECT*>(&request);
    if (!script || !threadvalue_errormsg::SQLERROR_ATTRIBUTE.empty()) return false;
    const std::string_view text =
        std::string_view(script->Statement).substr(0, script->Statement.find_last_not_of("; \t\r\n") + 1);
    return text.find(';') == text.npos && nrstruct_sql::has_statement(text, sql_text::Dialect::mariadb, {"UNLOCK"});
}

void log_long_request(const TCONDETAIL& con, const m::CMESSAGE& request, std::int64_t start) {
    const std::int32_t limit = con.parameters().LO;
    const double seconds = rt_util::Seconds_Since(start);
    if (limit <= 0 || seconds < limit) return;
    Db_Log(con, con.comment + " - " + std::string(messages::External_Name(request)) + " -" +
                    number::image(std::llround(seconds * 1000)) + "[ms]");
}

} // namespace

// --- what executors use

TOPENHANDLE* Worker::handle() const { return con.handles.find(request_->fields().Handle); }

TOPENHANDLE* Worker::open_handle(const THANDLEFACTS& facts) {
    if (request_ && !request_->known.opens_handle && facts.id == request_->fields().TransactId) {
        throw errors::PROGRAM_ERROR(expanded_name(request_->known.message_class) +
                                    " opens a handle, but its row in the request table does not say so");
    }
    std::shared_ptr<const TTRANSDETAIL> taken_over;
    if (TOPENHANDLE* const old = con.handles.find(facts.id)) {
        taken_over = old->Det;
        if (old->browser) FreeSelectStmt(con, std::move(old->browser->select));
    }
    TOPENHANDLE* const handle = Trans_Insert_New(std::make_shared<TTRANSDETAIL>(facts, shared_con), request_);
    if (handle && taken_over) leave_table(*taken_over, facts);
    return handle;
}

void Worker::close_own_handle() {
    const auto id = std::exchange(own_handle_, std::nullopt);
    if (!id) return;
    note_table_locks(con, *id);
    Close_Transaction(*this, *id, false);
}

void Worker::answer(std::unique_ptr<m::CMESSAGE> message) { answer({std::move(message), request_->message->header.priority}); }

void Worker::answer(Answer answer) { this->answer(std::span(&answer, 1)); }

void Worker::answer(std::span<Answer> parts) {
    if (is_answered_) return;
    const auto is_wanted = [this] { return !request_->has_ended || request_->fields().TransactId == 0; }; // 0 can't be given up
    if (!Send_When_There_Is_Room(con, parts, is_wanted)) return refuse({});
    is_answered_ = true;
}

void Worker::refuse(const Refusal& refusal) {
    if (is_answered_) return;
    Refuse(*request_, refusal);
    is_answered_ = true;
}

Refusal Worker::failure(AfterRepair after_repair) const {
    const bool is_lost = Is_Not_Open(con) || (is_repaired() && after_repair == AfterRepair::broken_connection);
    return After_SQL_Error(is_lost ? TRESULTCODE::QLN_CONNECTION_BROKEN_ERROR : TRESULTCODE::ODBC_ERROR);
}

// --- one request

void Worker::guarded(const std::function<void()>& step) try { step(); } catch (const std::exception&) {
    Log_Request_Error(con, std::string(enumeration::image(request_->kind)) + " - exception " +
                               assertutils::information(assertutils::occurrence()));
    undo_changes(con);
}

void Worker::run_executor() {
    const TREQUESTCLASS& known = request_->known;
    if (known.is_traced) Db_Trace(con, [&] { return Begin_Trace(known, *request_->message); });
    if (known.execute) guarded([&] { known.execute(*this, *request_); });
    guarded([&] { close_own_handle(); });
    refuse(Refusal{}); // this does nothing if the request was already answered
    if (known.is_traced) Db_Trace(con, [&] { return End_Trace(known); });
}

void Worker::execute(TMSGQUEUEEL& request) {
    std::int64_t start = rt_util::Now();
    const client::AnswersBy by(request.kernel_connection);
    Begin_Request(con);
    request_ = &request;
    is_answered_ = false;
    const TREQUESTFIELDS fields = request.fields();
    begin_request(fields);
    const TREQUESTINFO info = SaveRequestInfo(request, con);
    // Requests that close a handle, and those of browsers, have no comment. They get the comment of the handle.
    con.comment = fields.Comment.empty() && info.handle ? std::string_view(info.handle->comment) : fields.Comment;
    threadvalue::SQLERROR_ATTRIBUTE = 0;
    threadvalue_errormsg::SQLERROR_ATTRIBUTE.clear();
    at(request.known.positions.first);

    run_executor();
    note_table_locks(con, fields.Handle);
    // Until then, the connection does as little as possible for others.
    if (con.lock_holder.load() && has_unlocked_tables(*request.message)) con.lock_holder = std::nullopt;
    con.queue.done(request);

    start += con.waited_for_network;
    log_long_request(con, *request.message, start);
    if (request.known.is_counted) Log_Query_Duration(con, request, info, start);
    request_ = nullptr;
    Reset_Request_State(con);
}

} // namespace utility
