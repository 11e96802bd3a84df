#include "quillon/worker/session_context.h"

#include <string_view>
#include <utility>

#include "foundation/clocks/elapsed_time.h"
#include "foundation/text/numbers/image.h"
#include "platform/thread.h"
#include "process/diagnostics/debug_categories.h"
#include "quillon/nrstruct_sql/direct.h"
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

bool create_table(TCONDETAIL& con) {
    const std::string type = Param_Column_Type(con.kind);
    const std::string columns = " (" + QuoteIdentifier(con, "PARAM_NAME") + type + " NOT NULL PRIMARY KEY," +
                                QuoteIdentifier(con, "PARAM_VALUE") + type + " NOT NULL) ON COMMIT PRESERVE ROWS";
    const bool is_created = Exec_Direct_Once(con, with_table("CREATE GLOBAL TEMPORARY TABLE ", columns));
    if (is_created) {
        Db_Log(con, Db_Context_Prefix(con) + " Temporary table was created.");
    } else {
        Log_Request_Error(con, Db_Context_Prefix(con) + " Cannot create temporary table!");
    }
    return is_created;
}

bool insert_row(TCONDETAIL& con, const std::string& name, const std::string& value) try {
    const std::string columns = " (" + QuoteIdentifier(con, "PARAM_NAME") + "," + QuoteIdentifier(con, "PARAM_VALUE") +
                                ") VALUES (" + std::string(Parameter_Marker()) + "," + std::string(Parameter_Marker()) + ")";
    return Exec_Direct_Once(con, with_table("INSERT INTO ", columns), {name, value});
} catch (const errors::Failure&) {
    return false; // no database accepts such a text
}

} // namespace

std::string tag_of(const m::db::TOWNER& owner) { return conversions::global::Context_Tag(owner.first, owner.second); }

void Register_Context_Categories() {
    context_categories.details = debuginfo::Register("DBG.QUILLON.DBCTX", "Detailed information about Quillon client context.");
    context_categories.csv =
        debuginfo::Register("DBG.QUILLON.DBCTX.CSV", "Detailed csv information about Quillon client context.");
}

void SessionContext::Set_Db_Context(TCONDETAIL& con, std::int32_t handle, TCONTEXTKIND kind, const m::db::TOWNER& owner,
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
    if (ends_transaction) {
        is_known_ = false;
    } else {
        update(con, kind, context, trace);
    }
    if (is_traced) Db_Log(con, trace);
}

void SessionContext::begin_session(const TCONDETAIL& con) {
    opening_ = con.opening;
    written_ = nullptr;
    is_known_ = true;
    rows_may_be_there_ = false;
    is_possible_ = true;
    vacuumed_ = 0;
    emptyings_ = 0;
}

// The version of the owner's parameters that the table has; 0 for none.
std::int32_t SessionContext::version_in_table(const m::db::TOWNER& owner) const {
    return is_known_ && owner == owner_ ? version_of(written_) : 0;
}

void SessionContext::update(TCONDETAIL& con, TCONTEXTKIND kind, const Context& context, std::string& trace) {
    if (!is_possible_ || (is_known_ && context == written_ && !is_always_written(kind))) return;
    const bool commits = may_commit(con, kind);
    if (context) {
        std::string written;
        const bool is_complete = write(con, *context, written);
        trace += ";set" + written + ";" + std::string(boolean::image(is_complete));
        if (!is_complete) {
            Log_Request_Error(con,
                              Db_Context_Prefix(con) + " Cannot update all parameters of dbCtxId =" + tag_of(owner_) + "!");
        } else if (debuginfo::Is_On(context_categories.details)) {
            Db_Log(con, Db_Context_Prefix(con) + " SET PARAMS" + written + " of dbCtxId =" + tag_of(owner_));
        }
        if (commits) commit(con);
    } else if (rows_may_be_there_) {
        const bool is_empty = empty_table(con);
        trace += ";del;" + std::string(boolean::image(is_empty));
        rows_may_be_there_ = !(commits && commit(con) && is_empty);
    }
    written_ = context;
    is_known_ = true;
}

bool SessionContext::write(TCONDETAIL& con, const TCLIENTCONTEXT& context, std::string& written) {
    rows_may_be_there_ = true;
    if (!empty_table(con) && !create_table(con)) {
        // In a transaction that is void, the reason may be that one.
        is_possible_ = vacuumed_ != 0 || con.transaction.is_void;
        return false;
    }
    if (vacuumed_ == 0) vacuumed_ = rt_util::Now();
    const bool is_shown = debuginfo::Is_On(context_categories.details) || debuginfo::Is_On(context_categories.csv);
    for (const auto& [name, value] : context.parameters) {
        const bool is_written = insert_row(con, name, value);
        if (is_shown) written += " \"" + name + "=" + value + "\"";
        if (!is_written) return false;
    }
    return true;
}

bool SessionContext::empty_table(TCONDETAIL& con) {
    ++emptyings_;
    return Exec_Direct_Once(con, with_table("DELETE FROM "));
}

// Whether the parameters are committed immediately. Normally, only the client commits its database transaction. But at its
// beginning, when it contains no work, the parameters can be committed. Then a rollback neither removes them nor restores those
// of another client.
bool SessionContext::may_commit(const TCONDETAIL& con, TCONTEXTKIND kind) const {
    const bool is_new = kind == TCONTEXTKIND::DB_TRANS_OPEN || !is_known_;
    return con.auto_commit || (is_new && !con.transaction.has_work && !con.transaction.is_void);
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
