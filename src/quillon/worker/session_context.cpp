#include "quillon/worker/session_context.h"

#include <algorithm>
#include <initializer_list>
#include <string_view>
#include <utility>

#include "foundation/clocks/elapsed_time.h"
#include "foundation/text/numbers/image.h"
#include "platform/thread.h"
#include "process/diagnostics/debug_categories.h"
#include "quillon/nrstruct_sql/direct.h"
#include "quillon/nrstruct_sql/odbc2_calls.h"
#include "quillon/nrstruct_sql/statement.h"
#include "quillon/reports/log.h"
#include "quillon/state/db_log.h"
#include "values/global/conversions.h"

namespace utility {

using namespace nrstruct_sql;

namespace {

std::int32_t version_of(const std::shared_ptr<const TCLIENTCONTEXT>& context) { return context ? context->version : 0; }

// Whether the context is written even if it has not changed. A new client of a connection by connect string counts as a new
// session.
bool is_always_written(TCONTEXTKIND kind) {
    using enum TCONTEXTKIND;
    return kind == INTERNAL_INIT || kind == ERR_HND || kind == ERR_HND_CS || kind == SQL_CONNECT_CS || kind == SQL_SELECT_CS;
}

std::string Param_Column_Type(TDATABASEKIND kind) {
    const std::string length = number::image(64);
    if (kind == TDATABASEKIND::ORACLE) return " VARCHAR2(" + length + " CHAR)";
    if (kind == TDATABASEKIND::MSSQL) return " VARCHAR(" + length + ")";
    return " CHAR(" + length + ")";
}

std::string with_table(std::string_view before, std::string_view behind = {}) {
    return std::string(before) + std::string(process_params_table) + std::string(behind);
}

using Result = SessionContext::Result;

// Does the same as `Exec_Direct_Once`, but tells these failures apart. If the result is `refused`, `refusal` gets the
// database's reason.
Result execute(TCONDETAIL& con, std::string_view text, std::initializer_list<std::string_view> values = {},
               std::string* refusal = nullptr) try {
    const SqlText sql(text);
    Parameters parameters;
    Statement statement; // destroyed before the values
    if (statement.allocate(con) != SQL_SUCCESS) return Result::interrupted;
    if (!Bind_Texts(con, statement, values, parameters)) return Result::refused;
    const SQLRETURN executed = statement.execute(sql);
    if (SQL_SUCCEEDED(executed) || executed == SQL_NO_DATA) return Result::done; // no row was changed
    const bool was_interrupted = statement.was_interrupted();
    const std::string error = sql_3x::utils::Get_Error_Text(nullptr, nullptr, statement.handle()).text;
    // PostgreSQL's driver reports an error of its own if its savepoint before the statement was cancelled.
    const bool is_aborted = error.starts_with("(25P02)") || (con.kind == TDATABASEKIND::DB_PGSQL && error.starts_with("(HY"));
    if (was_interrupted || is_aborted) return Result::interrupted;
    if (error.starts_with("(25006)")) return Result::read_only;
    if (refusal) *refusal = " " + error;
    return Result::refused;
} catch (const errors::Failure&) {
    return Result::refused; // no database accepts such a text
}

// Notes why this session was refused its table; the text is empty if it was not. Returns whether the database's last session
// was refused in the same way.
bool note_refusal(const TCONDETAIL& con, const std::string& refusal) {
    const std::string all = refusal.empty() ? "" : std::string(con.data_source) + refusal;
    const synchro::Guard guard(con.database->lock);
    return std::exchange(con.database->context_refusal, all) == all && !refusal.empty();
}

Result create_table(TCONDETAIL& con) {
    const std::string type = Param_Column_Type(con.kind);
    const std::string columns = " (" + QuoteIdentifier(con, "PARAM_NAME") + type + " NOT NULL PRIMARY KEY," +
                                QuoteIdentifier(con, "PARAM_VALUE") + type + " NOT NULL) ON COMMIT PRESERVE ROWS";
    std::string refusal;
    const Result result = execute(con, with_table("CREATE GLOBAL TEMPORARY TABLE ", columns), {}, &refusal);
    const bool is_known = note_refusal(con, refusal); // some databases never have such tables
    if (result == Result::done) {
        Db_Log(con, Db_Context_Prefix(con) + " Temporary table was created.");
    } else if (!is_known) {
        Log_Request_Error(con, Db_Context_Prefix(con) + " Cannot create temporary table!" + refusal);
    }
    return result;
}

Result insert_row(TCONDETAIL& con, const std::string& name, const std::string& value) {
    const std::string columns = " (" + QuoteIdentifier(con, "PARAM_NAME") + "," + QuoteIdentifier(con, "PARAM_VALUE") +
                                ") VALUES (" + std::string(Parameter_Marker()) + "," + std::string(Parameter_Marker()) + ")";
    return execute(con, with_table("INSERT INTO ", columns), {name, value});
}

// Whether PostgreSQL still lets the session only read.
bool is_read_only(TCONDETAIL& con) {
    const bool had_work = con.transaction.has_work;
    std::int64_t answer = 0;
    Statement statement;
    const SqlText question("SELECT CASE pg_catalog.current_setting('transaction_read_only') WHEN 'on' THEN 1 ELSE 0 END");
    if (statement.allocate(con) == SQL_SUCCESS && SQL_SUCCEEDED(statement.execute(question)))
        Fetch_Integer(con, statement, answer);
    con.transaction.has_work = had_work; // this was no work of the client
    return answer == 1;
}

} // namespace

std::string tag_of(const m::db::TOWNER& owner) { return conversions::global::Context_Tag(owner.first, owner.second); }

void Register_Context_Categories() {
    context_categories.details = debuginfo::Register("DBG.QUILLON.DBCTX", "Detailed information about Quillon client context.");
    context_categories.csv =
        debuginfo::Register("DBG.QUILLON.DBCTX.CSV", "Detailed csv information about Quillon client context.");
}

bool SessionContext::Set_Db_Context(TCONDETAIL& con, std::int32_t handle, TCONTEXTKIND kind, const m::db::TOWNER& owner,
                                    const Context& context) {
    if (con.opening != opening_) begin_session(con);
    if (std::exchange(con.has_own_end, false) || con.transaction.is_void) is_known_ = false;
    const std::int32_t previous_version = version_in_table(owner);
    owner_ = owner;
    const bool ends_transaction = kind == TCONTEXTKIND::ROLLBACK || kind == TCONTEXTKIND::TRANS_CLOSE;

    std::string trace;
    const bool is_traced = debuginfo::Is_On(context_categories.csv);
    if (is_traced) {
        trace = with_table(";") + ";" + number::decimal(con.number) + ";" + std::string(enumeration::image(kind)) + ";" +
                number::decimal(handle) + ";" + platform::thread_identity() + ";" + tag_of(owner) + ";" +
                std::string(boolean::image(context != nullptr)) + ";" + number::decimal(previous_version) + ";" +
                number::decimal(ends_transaction ? 0 : version_of(context));
    }
    bool is_right = true;
    if (ends_transaction) {
        is_known_ = false;
    } else {
        is_right = update(con, kind, context, trace);
    }
    if (is_traced) Db_Log(con, trace);
    return is_right;
}

void SessionContext::begin_session(const TCONDETAIL& con) {
    opening_ = con.opening;
    written_ = nullptr;
    is_known_ = true;
    rows_may_be_there_ = false;
    is_possible_ = true;
    read_only_ = 0;
    vacuumed_ = 0;
    emptyings_ = 0;
}

// The version of the owner's parameters that the table has; 0 for none.
std::int32_t SessionContext::version_in_table(const m::db::TOWNER& owner) const {
    return is_known_ && owner == owner_ ? version_of(written_) : 0;
}

bool SessionContext::update(TCONDETAIL& con, TCONTEXTKIND kind, const Context& context, std::string& trace) {
    if (Is_Not_Open(con)) return true; // the next session will get them
    if (!is_possible_ || (is_known_ && context == written_ && !is_always_written(kind))) return true;
    if (context && stays_read_only(con)) return true;
    if (context || rows_may_be_there_) {
        // Only the client commits the work of its database transaction. But while there is none, the parameters are committed
        // immediately. Then a rollback neither removes them nor restores those of another client.
        const bool commits = con.auto_commit || con.transaction.is_empty();
        commit_pending_changes(con);
        std::string shown;
        Result result = rewrite(con, context, commits, shown);
        if (result == Result::interrupted) result = rewrite(con, context, commits, shown);
        trace += (context ? ";set" + shown : ";del") + ";" + std::string(boolean::image(result == Result::done));
        if (context && result != Result::done) {
            if (is_possible_) // otherwise `create_table` has reported it
                Log_Request_Error(con,
                                  Db_Context_Prefix(con) + " Cannot update all parameters of dbCtxId =" + tag_of(owner_) + "!");
        } else if (context && debuginfo::Is_On(context_categories.details)) {
            Db_Log(con, Db_Context_Prefix(con) + " SET PARAMS" + shown + " of dbCtxId =" + tag_of(owner_));
        }
        is_known_ = false;
        const bool has_table = vacuumed_ != 0;
        // Without a table, the session has no parameters of another client, and a request that only reads can go on.
        if (result == Result::interrupted) return con.only_reads && !has_table;
        if (result == Result::read_only && !has_table) return update(con, kind, context, trace); // this may have just changed
    }
    written_ = context;
    is_known_ = true;
    return true;
}

// Gives the table these parameters and no others. A parameter that the database cannot store is left out.
SessionContext::Result SessionContext::rewrite(TCONDETAIL& con, const Context& context, bool commits, std::string& shown) {
    shown.clear();
    rows_may_be_there_ = true;
    Result result = empty_table(con);
    const bool is_shown = debuginfo::Is_On(context_categories.details) || debuginfo::Is_On(context_categories.csv);
    if (context && result == Result::done) {
        for (const auto& [name, value] : context->parameters) {
            if (is_shown) shown += " \"" + name + "=" + value + "\"";
            result = std::max(result, insert_row(con, name, value));
            if (result == Result::interrupted) break;
        }
    }
    const bool is_committed = commits && commit(con);
    const bool has_table = vacuumed_ != 0;
    if (has_table && commits && !is_committed) return Result::interrupted;
    if (result != Result::interrupted) rows_may_be_there_ = has_table && (context || !is_committed);
    return result;
}

// Makes the table if there is none.
SessionContext::Result SessionContext::empty_table(TCONDETAIL& con) {
    ++emptyings_;
    Result result = execute(con, with_table("DELETE FROM "));
    if (result == Result::refused) result = create_table(con);
    if (result == Result::done && vacuumed_ == 0) vacuumed_ = rt_util::Now();
    if (result == Result::done || result == Result::interrupted) return result;
    if (vacuumed_ != 0) return Result::interrupted; // this session has had the table, so another one can have it, too
    if (result == Result::read_only) read_only_ = rt_util::Now();
    // In a transaction that is void, the reason may be that one.
    is_possible_ = result == Result::read_only || con.transaction.is_void;
    return result;
}

// Whether the table still cannot be made because the session can only read. A standby server can become the primary one at any
// time, so the server is asked before each request that may write.
bool SessionContext::stays_read_only(TCONDETAIL& con) {
    constexpr double pause = 10; // for requests that only read, in seconds
    if (read_only_ == 0) return false;
    if (con.only_reads && rt_util::Seconds_Since(read_only_) < pause) return true;
    read_only_ = is_read_only(con) ? rt_util::Now() : 0;
    // At the beginning of its database transaction, the client can still choose the isolation level, but not after a query.
    end_empty_transaction(con);
    return read_only_ != 0;
}

bool SessionContext::commit(TCONDETAIL& con) const {
    if (Commit(con)) return true;
    Log_Request_Error(con, "Commit after SET PARAMS dbCtxId =" + tag_of(owner_) + " FAILED !");
    return false;
}

bool SessionContext::needs_vacuum(const TCONDETAIL& con) const {
    constexpr std::int32_t most_emptyings = 1000; // after these, a change takes about 0.05 ms longer
    if (con.kind != TDATABASEKIND::DB_PGSQL || vacuumed_ == 0) return false;
    const std::chrono::duration<double> period = vacuum_period.load();
    return emptyings_ >= most_emptyings || rt_util::Seconds_Since(vacuumed_) >= period.count();
}

void SessionContext::vacuum(TCONDETAIL& con) {
    vacuumed_ = rt_util::Now();
    emptyings_ = 0;
    Exec_Direct_Once(con, with_table("VACUUM FREEZE "));
}

} // namespace utility
