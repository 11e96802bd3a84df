#include "quillon/nrstruct_sql/select_statement.h"

#include <algorithm>
#include <limits>
#include <optional>
#include <utility>

#include "console/monitors/database_trace.h"
#include "foundation/text/letters/utf8_search.h"
#include "foundation/text/numbers/image.h"
#include "platform/memory.h"
#include "quillon/nrstruct_sql/buffers/parameter_binding.h"
#include "quillon/nrstruct_sql/diagnostics.h"
#include "quillon/nrstruct_sql/direct.h"
#include "quillon/nrstruct_sql/odbc2_calls.h"
#include "quillon/nrstruct_sql/select_text.h"
#include "values/global/record.h"

namespace nrstruct_sql {

namespace {

using WithParameters = TSELECTSTMT::WithParameters;

std::int32_t row_count_of(std::int64_t count) {
    return static_cast<std::int32_t>(std::clamp<std::int64_t>(count, -1, std::numeric_limits<std::int32_t>::max()));
}

global::TUNIVAL record_of(std::span<const global::TUNIVAL> values) {
    global::TUNIVAL record(global::TUNIVALKIND::REC);
    if (!values.empty()) Rec_Set_Size(record, 1, static_cast<std::int32_t>(values.size()));
    std::int32_t column = 0;
    for (const global::TUNIVAL& value : values) Rec_Set_Element(record, value, 1, ++column);
    return record;
}

struct ScrollOptions {
    SQLUSMALLINT concurrency;
    SQLLEN type;
    int position;
};

ScrollOptions scroll_options(const TDBCONNECTION& connection, const CursorWish& wish, bool is_degraded) {
    using enum TDATABASEKIND;
    const TDATABASEKIND kind = connection.kind;
    if (wish.forward_only) return {SQL_CONCUR_READ_ONLY, SQL_SCROLL_FORWARD_ONLY, 24};
    if (wish.lock) return {SQL_CONCUR_LOCK, SQL_SCROLL_FORWARD_ONLY, 24};
    if (wish.read_only && (kind == SYBASE || kind == FIREBIRD)) return {SQL_CONCUR_READ_ONLY, SQL_SCROLL_KEYSET_DRIVEN, 26};
    if (kind == DB_PGSQL && connection.driver.cannot_edit_by_cursor) return {SQL_CONCUR_READ_ONLY, SQL_SCROLL_STATIC, 28};
    if (kind == MSSQL) return {SQL_CONCUR_ROWVER, SQL_SCROLL_KEYSET_DRIVEN, 26};
    if (kind == FIREBIRD) return {SQL_CONCUR_VALUES, SQL_SCROLL_KEYSET_DRIVEN, 28};
    return {static_cast<SQLUSMALLINT>(is_degraded ? SQL_CONCUR_READ_ONLY : SQL_CONCUR_LOCK), SQL_SCROLL_KEYSET_DRIVEN, 28};
}

// Executes the statements of a record, whether they are new or taken over from an earlier record, and binds its buffers.
class Selection {
public:
    Selection(const SelectRequest& request, TSELECTSTMT& made, bool has_markers, const std::string& count_text,
              const Operation& operation)
        : request_(request), made_(made), binds_values_(request.bind && has_markers), values_(record_of(request.values)),
          select_text_(made.text), count_text_(count_text), connection_(operation.connection), operation_(operation) {}

    bool run() {
        return repeat_after_repair([&] { return attempt(); }) == Outcome::done;
    }

    Position failed_stage() const { return stage_; }

private:
    // A repair frees all statements. So after a repair in any stage, this function is called again.
    Outcome attempt() {
        made_.buffers.clear();
        const bool counts_first = connection_.kind == TDATABASEKIND::MSACCESS;
        Outcome outcome = counts_first ? stage(3, [&] { return count(); }) : Outcome::done;
        if (outcome == Outcome::done) outcome = stage(7, [&] { return execute(made_.select, select_text_, false); });
        if (outcome == Outcome::done && !counts_first) {
            made_.total_rows = driver_row_count();
            // Some drivers do not know the number of rows, and some of these return 0.
            if (made_.total_rows <= 0) outcome = stage(13, [&] { return count(); });
        }
        return outcome == Outcome::done ? bind_columns() : outcome;
    }

    // Each stage has four position codes: before and after the stage, and before and after the clean-up when the stage has
    // failed.
    template <class Work>
    Outcome stage(int first, Work&& work) {
        stage_ = connection_.position = D_PREPARESELECTSTMT(first);
        const Outcome outcome = work();
        connection_.position = stage_ + 1;
        return outcome;
    }

    std::int32_t driver_row_count() const {
        SQLLEN count = -1;
        connection_.position = D_PREPARESELECTSTMT(11);
        const SQLRETURN result = SQLRowCount(made_.select.statement.handle(), &count);
        connection_.position = D_PREPARESELECTSTMT(12);
        return result == SQL_SUCCESS ? row_count_of(count) : -1;
    }

    Outcome count() {
        Outcome outcome = execute(made_.count, count_text_, true);
        if (outcome != Outcome::done) return outcome;
        const Statement& statement = made_.count.statement;
        std::int64_t rows = 0;
        outcome = operation_.step(
            {.position = D_PREPARESELECTSTMT(43), .report = true}, statement,
            [&] { return Fetch_Integer(connection_, statement, rows); },
            [&] { return "[PrepareSelectStmt]: SQLBindCol & SQLFetch: " + count_text_.text(); });
        SQLFreeStmt(statement.handle(), SQL_CLOSE);
        made_.total_rows = row_count_of(rows);
        return outcome;
    }

    // If a page can be fetched again, its buffers can grow later. This is not possible for a cursor that edits rows, because
    // its buffers must have room for any new value.
    bool can_fetch_again() const { return made_.next_page == 0 && connection_.driver.cannot_edit_by_cursor; }

    // A page must show at least as much of a text as a table read. The size from the catalogue is only used if it limits a
    // text: for other types it is the size of the value, and for an unlimited PostgreSQL text an arbitrary number. SQLite has
    // no limits, and its driver fills the whole buffer.
    std::int32_t longest_text(const TCOLUMNDESCRIPT& description) const {
        const bool has_limit =
            is_any_text_type(description.sql_type) && (can_fetch_again() || !connection_.driver.has_loose_types);
        return std::max(has_limit ? description.size : 0, Text_Length());
    }

    Outcome bind_columns() {
        const std::size_t columns = std::min(request_.structure.size(), request_.descriptions.size());
        SQLUSMALLINT result_column = 0;
        for (std::size_t place = 0; place < columns; ++place) {
            const global::TCOLUMNKIND kind = request_.structure[place].kind;
            const TCOLUMNDESCRIPT& description = request_.descriptions[place];
            if (!description.found) {
                made_.buffers.emplace_back(kind, made_.rowset_size);
                continue;
            }
            const FetchColumn column{.operation_name = "PrepareSelectStmt",
                                     .message_tail = made_.text,
                                     .position = D_PREPARESELECTSTMT(71),
                                     .repair = true,
                                     .kind = kind,
                                     .number = static_cast<std::int32_t>(place + 1),
                                     .result_column = ++result_column,
                                     .rows = made_.rowset_size,
                                     .text_length = longest_text(description),
                                     .starts_short = can_fetch_again()};
            const Outcome outcome = stage(17, [&] {
                auto [buffer, bound] = Bind_Fetch_Column(operation_, made_.select.statement, column);
                made_.buffers.push_back(std::move(buffer));
                return bound;
            });
            if (outcome != Outcome::done) return outcome;
        }
        return Outcome::done;
    }

    // --- one statement

    // A driver may refuse a cursor that locks rows, but only reports this when the statement is executed. So if a SELECT fails,
    // it is tried once more with a simpler cursor. Only an error of the second attempt is reported.
    Outcome execute(WithParameters& statement, const SqlText& sql, bool is_count) {
        trace_sql(connection_, [&] {
            const auto flag = [](bool on) { return std::string(on ? "TRUE" : "FALSE"); };
            return "PrepareBindExecute: bStmtCount = " + flag(is_count) +
                   ", bFwdOnly = " + flag(!is_count && made_.cursor.forward_only) +
                   ", bRecycled = " + flag(bool(statement.statement)) + ", bBind = " + flag(request_.bind) +
                   ", BindInLength =" + number::image(request_.values.size());
        });
        const auto options = [&](bool is_degraded) {
            return is_count ? std::nullopt : std::optional(scroll_options(connection_, made_.cursor, is_degraded));
        };
        Outcome outcome = make_ready(statement, sql, options(false));
        if (outcome != Outcome::done) return outcome;
        outcome = execute_ready(statement.statement, sql.text(), !is_count);
        if (outcome != Outcome::failed || is_count) return outcome;

        statement.statement.free();
        qln_trace::Warning(connection_.log, "[PrepareSelectStmt]: trying to degradate scroll lock ...");
        outcome = make_ready(statement, sql, options(true));
        return outcome == Outcome::done ? execute_ready(statement.statement, sql.text(), false) : outcome;
    }

    // Prepares the statement. If it is prepared already, only closes its last result. Then binds the values.
    Outcome make_ready(WithParameters& statement, const SqlText& sql, const std::optional<ScrollOptions>& options) {
        const Outcome outcome = statement.statement ? close(statement.statement) : prepare(statement, sql, options);
        if (outcome != Outcome::done || !binds_values_) return outcome;

        connection_.position = D_PREPARESELECTSTMT(36);
        const InputParameters input{
            .operation_name = "PrepareSelectStmt", .values = values_, .position = D_PREPARESELECTSTMT(51)};
        const bool success = BindInParams(statement.parameters, input, operation_, statement.statement);
        connection_.position = D_PREPARESELECTSTMT(37);
        if (success) return Outcome::done;
        connection_.last_error = "[PrepareSelectStmt] BindInParams: " + sql.text();
        return Outcome::failed;
    }

    Outcome close(const Statement& statement) const {
        return operation_.step(
            {.position = D_PREPARESELECTSTMT(33), .accept = Accept::with_info, .repair = true}, statement,
            [&] { return SQLFreeStmt(statement.handle(), SQL_CLOSE); },
            [] { return std::string("[PrepareSelectStmt] SQLCloseCursor error"); });
    }

    // Prepares a new statement. After a failure, the statement has no handle.
    Outcome prepare(WithParameters& made, const SqlText& sql, const std::optional<ScrollOptions>& options) {
        Statement& statement = made.statement;
        made.parameters.clear();
        Outcome outcome = operation_.step(
            {.position = D_PREPARESELECTSTMT(21), .repair = true}, statement,
            [&] { return MyAllocStmt(connection_, statement); }, [] { return std::string("[PrepareSelectStmt] MyAllocStmt"); });
        if (outcome == Outcome::done && options) outcome = set_scroll_options(statement, *options);
        if (outcome == Outcome::done) {
            outcome = operation_.step(
                {.position = D_PREPARESELECTSTMT(30), .repair = true}, statement, [&] { return statement.prepare(sql); },
                [] { return std::string("[PrepareSelectStmt] SQLPrepare"); });
        }
        if (outcome != Outcome::done) statement.free();
        return outcome;
    }

    Outcome set_scroll_options(const Statement& statement, const ScrollOptions& options) const {
        return operation_.step(
            {.position = D_PREPARESELECTSTMT(options.position), .report = true}, statement,
            [&] {
                return sql_3x::utils::SQLSetScrollOptions(statement.handle(), options.concurrency, options.type,
                                                          static_cast<SQLUSMALLINT>(made_.rowset_size));
            },
            [] { return std::string("[PrepareSelectStmt] SqlSetScrollOptions"); });
    }

    Outcome execute_ready(const Statement& statement, const std::string& text, bool is_quiet) const {
        TWORKERCONTEXT* const context = operation_.caller.context;
        begin_reading(connection_);
        const bool was_quiet = context && std::exchange(context->Quiet, is_quiet);
        const bool had_work = connection_.transaction.has_work;
        const Outcome outcome = operation_.step(
            {.position = D_PREPARESELECTSTMT(40), .accept = Accept::with_info, .repair = true}, statement,
            [&] { return statement.execute(); }, [&] { return "[PrepareSelectStmt] SQLExecute: " + text; });
        if (context) context->Quiet = was_quiet;
        // If a client's transaction loses the result of a page connection, it must count as lost. Therefore, this result counts
        // as work there.
        if (outcome == Outcome::done && connection_.auto_commit) connection_.transaction.has_work = had_work;
        return outcome;
    }

    const SelectRequest& request_;
    TSELECTSTMT& made_;
    const bool binds_values_;
    const global::TUNIVAL values_;
    const SqlText select_text_, count_text_;
    TDBCONNECTION& connection_;
    const Operation& operation_;
    Position stage_ = Position::D_NONE;
};

bool can_be_reused(const TSELECTSTMT& previous, const TSELECTSTMT& wanted, const TDBCONNECTION& connection) {
    return previous.select.statement && previous.select.statement.opening() == connection.opening &&
           previous.text == wanted.text && previous.rowset_size == wanted.rowset_size && previous.cursor == wanted.cursor;
}

// Returns a statement to the previous record after a failure. The driver must no longer use the buffers of the record that has
// failed.
void give_back(WithParameters& from, WithParameters& to) {
    if (!from.statement) return;
    const SQLHSTMT handle = from.statement.handle();
    SQLFreeStmt(handle, SQL_CLOSE);
    SQLFreeStmt(handle, SQL_UNBIND);
    SQLFreeStmt(handle, SQL_RESET_PARAMS);
    to.statement = std::move(from.statement);
}

} // namespace

std::unique_ptr<TSELECTSTMT> PrepareSelectStmt(TSELECTSTMT* previous, const SelectRequest& request, TDBCONNECTION& connection,
                                               const Caller& caller) {
    connection.position = D_PREPARESELECTSTMT(0);
    auto made = std::make_unique<TSELECTSTMT>();
    made->cursor = request.cursor;
    if (connection.driver.only_goes_forward) made->cursor.forward_only = true;
    made->next_page = made->cursor.forward_only || made->cursor.lock ? 1 : 0;

    std::string condition = krvu::sfutf8::Trim(request.condition);
    const std::int32_t markers = Replace_Par_Markers(condition);
    made->text = Select_Text(connection, request.table, request.structure, request.descriptions, condition,
                             krvu::sfutf8::Trim(request.order));
    const auto refused = [&](const std::string& step, const std::string& reason) {
        connection.last_error = "[PrepareSelectStmt] " + step + made->text;
        refuse(connection, reason, caller);
        return nullptr;
    };
    if (request.bind && !std::cmp_equal(markers, request.values.size())) {
        return refused("BindInParams: ", "the condition has" + number::image(markers) + " parameters, but" +
                                             number::image(request.values.size()) + " values came with it");
    }
    if (request.rowset_size < 1 || request.rowset_size > std::numeric_limits<std::int16_t>::max())
        return refused("", "a page cannot have" + number::image(request.rowset_size) + " rows");
    made->rowset_size = request.rowset_size;
    made->row_statuses.resize(static_cast<std::size_t>(request.rowset_size));

    const Operation operation{connection, caller};
    Selection selection(request, *made, markers > 0, Count_Text(connection, request.table, condition), operation);
    if (!operation.admits(condition + "\n ORDER BY " + std::string(request.order))) return nullptr;
    const bool is_recycled = previous && can_be_reused(*previous, *made, connection);
    trace_sql(connection, [&] {
        return (is_recycled ? "PrepareSelectStmt: (Recycled) " : "PrepareSelectStmt: (SqlPrepare) ") + made->text;
    });
    if (is_recycled) {
        previous->is_closed = true;
        made->select = std::move(previous->select);
        made->count = std::move(previous->count);
    }
    if (!selection.run()) {
        connection.position = selection.failed_stage() + 2;
        if (is_recycled) {
            give_back(made->select, previous->select);
            give_back(made->count, previous->count);
        }
        FreeSelectStmt(connection, std::move(made));
        connection.position = selection.failed_stage() + 3;
        return nullptr;
    }
    trace_sql(connection, "PrepareSelectStmt end");
    return made;
}

void FreeSelectStmt(TDBCONNECTION& connection, std::unique_ptr<TSELECTSTMT> record) {
    if (!record) return;
    // Drivers store a result in many small blocks. This thread would keep their memory for up to a minute.
    const bool was_large = record->total_rows > 10'000;
    record.reset();
    end_reading(connection);
    if (was_large) platform::return_free_memory();
}

} // namespace nrstruct_sql
