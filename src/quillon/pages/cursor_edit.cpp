// Edits a row of a page with the cursor of the page's SELECT: the new values are written into the fetch buffers, and the driver
// writes the row.
#include <iterator>
#include <string>
#include <utility>

#include "console/monitors/database_trace.h"
#include "foundation/text/numbers/image.h"
#include "quillon/nrstruct_sql/buffers/literal.h"
#include "quillon/nrstruct_sql/buffers/row_values.h"
#include "quillon/nrstruct_sql/diagnostics.h"
#include "quillon/pages/row_edit.h"

namespace nrstruct_sql {

namespace {

// Whether the driver has reported a "cursor operation conflict": no row was changed, or more than one.
bool has_conflict(const Statement& statement) {
    SQLWCHAR state[6] = {}, text[1];
    SQLINTEGER native_error = 0;
    SQLSMALLINT length = 0;
    for (SQLSMALLINT record = 1; record < 100; ++record) {
        if (!SQL_SUCCEEDED(SQLGetDiagRecW(SQL_HANDLE_STMT, statement.handle(), record, state, &native_error, text, 1, &length)))
            break;
        if (utf8(state, std::size(state)) == "01001") return true;
    }
    return false;
}

class CursorEdit {
public:
    // `row` is the row's number in the buffers.
    CursorEdit(std::string name, utility::TBROWSERSTATE& state, const RowEdit& edit, std::int32_t row,
               const Operation& operation)
        : name_(std::move(name)), select_(*state.select), edit_(edit), row_(row), operation_(operation),
          connection_(operation.connection) {
        if (connection_.transaction.rollback_pending) Rollback(connection_); // left by a reader; it would undo this edit
    }

    // The driver writes all bound columns, even a text that was cut when it was fetched. So columns without a new value are
    // marked as ignored.
    bool put_values() const {
        for (std::int32_t column = 1; std::cmp_less_equal(column, select_.buffers.size()); ++column) {
            const CFETCHDATA& buffer = select_.buffers[static_cast<std::size_t>(column - 1)];
            try {
                if (edit_.writes(column)) {
                    Set_Row_Value(buffer, row_, edit_.value(column), connection_);
                } else if (edit_.table.descriptions[static_cast<std::size_t>(column - 1)].found) {
                    *buffer.row(row_).indicator = SQL_COLUMN_IGNORE; // valid until the next edit or fetch
                }
            } catch (const errors::Failure& failure) {
                connection_.last_error = "[" + name_ + "] " + select_.text;
                refuse(connection_, "[" + name_ + "] column" + number::image(column) + ": " + std::string(failure.message()),
                       operation_.caller);
                return false;
            }
        }
        return true;
    }

    // Writes the new values to the trace, after `label`.
    void trace_values(const std::string& label) const {
        trace_sql(connection_, [&] { return name_ + ": " + select_.text; });
        if (!connection_.debug || !qln_trace::Data_On()) return;
        std::string text = name_ + " data" + label + ":";
        bool has_time = false;
        for (std::int32_t column = 1; std::cmp_less_equal(column, select_.buffers.size()); ++column) {
            if (!edit_.writes(column)) continue;
            Value_To_Sql_Literal(text, edit_.value(column), connection_.utc);
            has_time = has_time || edit_.value(column).kind() == global::TUNIVALKIND::TMA;
        }
        if (has_time) Time_Display_Note(connection_, name_);
        qln_trace::Trace_Data(connection_.log, text);
    }

    // `position` is the first of four position codes. `step` is the name of the call in error messages.
    bool apply(SQLUSMALLINT change, Position position, const std::string& step) {
        const Position before_commit = position + 2;
        const Outcome outcome = operation_.step(
            {.position = position, .accept = Accept::with_info, .report = true}, select_.select.statement,
            [&] { return set_position(change); }, [&] { return "[" + name_ + "] " + step; });
        if (outcome != Outcome::done) undo();
        const bool success = outcome == Outcome::done && commit(before_commit);
        trace_sql(connection_, [&] { return name_ + " end"; });
        return success;
    }

private:
    SQLUSMALLINT& status() const { return select_.row_statuses[static_cast<std::size_t>(row_ - 1)]; }

    void undo() const {
        // Edits that wait for their commit were reported as successful.
        if (!connection_.auto_commit || connection_.transaction.commit_pending) return;
        Rollback(connection_);
        if (connection_.driver.rollback_closes_cursors) select_.is_closed = true;
    }

    SQLRETURN set_position(SQLUSMALLINT change) const {
        const Statement& statement = select_.select.statement;
        status() = SQL_ROW_SUCCESS; // it may still contain the status of an earlier edit
        const SQLRETURN result = SQLSetPos(statement.handle(), static_cast<SQLSETPOSIROW>(row_), change, SQL_LOCK_NO_CHANGE);
        const bool is_conflict = result == SQL_SUCCESS_WITH_INFO && has_conflict(statement);
        if (!SQL_SUCCEEDED(result) || is_conflict || status() == SQL_ROW_ERROR) return SQL_ERROR;
        connection_.transaction.has_work = true;
        return result;
    }

    bool commit(Position position) const {
        if (!connection_.auto_commit) return true;
        if (connection_.driver.commits_edits_later) {
            connection_.transaction.commit_pending = true;
            return true;
        }
        const Outcome outcome = operation_.step(
            {.position = position, .report = true}, {},
            [&]() -> SQLRETURN { return Commit(connection_) ? SQL_SUCCESS : SQL_ERROR; },
            [&] { return "[" + name_ + "] COMMIT"; });
        if (outcome != Outcome::done) undo();
        return outcome == Outcome::done;
    }

    const std::string name_;
    TSELECTSTMT& select_;
    const RowEdit& edit_;
    const std::int32_t row_;
    const Operation& operation_;
    TDBCONNECTION& connection_;
};

std::string row_in_result(const utility::TBROWSERSTATE& state, const RowEdit& edit) {
    return " (row" + number::image(state.page.rows_before + edit.row);
}

} // namespace

bool PositionedUpdate(utility::TBROWSERSTATE& state, const RowEdit& edit, const Operation& operation) {
    CursorEdit cursor("PositionedUpdate", state, edit, edit.row, operation);
    operation.connection.position = D_POSITIONEDUPDATE(0);
    if (!cursor.put_values()) return false;
    cursor.trace_values(row_in_result(state, edit) + (edit.column == 0 ? "" : ",col" + number::image(edit.column)) + ")");
    if (!cursor.apply(SQL_UPDATE, D_POSITIONEDUPDATE(41), "SQL_Update_Record row=" + number::image(edit.row))) return false;
    Show_Edit(state.page.page, edit);
    return true;
}

bool PositionedDelete(utility::TBROWSERSTATE& state, const RowEdit& edit, const Operation& operation) {
    CursorEdit cursor("PositionedDelete", state, edit, edit.row, operation);
    const std::string& text = state.select->text;
    operation.connection.position = D_POSITIONEDDELETE(0);
    trace_sql(operation.connection, [&] { return "PositionedDelete" + row_in_result(state, edit) + "): " + text; });
    if (!cursor.apply(SQL_DELETE, D_POSITIONEDDELETE(1), "SQL_Delete_Record row=" + number::image(edit.row) + "#: " + text))
        return false;
    state.current_rows[static_cast<std::size_t>(edit.row - 1)] = false;
    Show_Edit(state.page.page, edit);
    return true;
}

bool PositionedInsert(utility::TBROWSERSTATE& state, const RowEdit& edit, const Operation& operation) {
    CursorEdit cursor("PositionedInsert", state, edit, 1, operation);
    operation.connection.position = D_POSITIONEDINSERT(0);
    if (!cursor.put_values()) return false;
    cursor.trace_values("");
    return cursor.apply(SQL_ADD, D_POSITIONEDINSERT(20), "SQL_Add_Record: " + state.select->text);
}

} // namespace nrstruct_sql
