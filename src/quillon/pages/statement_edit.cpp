// A page's edit by a statement of its own, which must find exactly the one row that the page shows.
#include <optional>
#include <string>
#include <utility>

#include "foundation/text/numbers/image.h"
#include "quillon/nrstruct_sql/diagnostics.h"
#include "quillon/pages/row_condition.h"
#include "quillon/pages/row_edit.h"
#include "quillon/tables/rows/record_read.h"
#include "quillon/tables/rows/record_write.h"

namespace nrstruct_sql {

namespace {

using m::o::TBROWSEREDIT;
using utility::TBROWSERSTATE;
using utility::TTABLECOLUMNS;

bool finds_one_row(const TTABLECOLUMNS& table, TWHERE where, const Operation& operation) {
    TDBCONNECTION& connection = operation.connection;
    if (connection.driver.counts_deleted_rows && !connection.auto_commit) where.text += " FOR UPDATE";
    commit_pending_changes(connection);
    const std::optional<std::int64_t> rows = Count_Rows(table, where, operation);
    if (!rows) {
        undo_changes(connection);
        return false;
    }
    // SQLite lets a transaction that has read write nothing once somebody else has committed.
    end_reading(connection);
    if (*rows == 1) return true;
    connection.last_error = "[PageEdit] " + where.text;
    refuse(connection,
           "[PageEdit] found" + number::image(*rows) + " rows in table " + table.qualified_name + " where the page shows one",
           operation.caller);
    return false;
}

} // namespace

bool Edit_By_Statement(TBROWSERSTATE& state, const RowEdit& edit, const Operation& operation) {
    TDBCONNECTION& connection = operation.connection;
    TRETURNEDTEXT printed{.expression = Printed_Row(edit.table, connection)};
    const TWRITTENROWS written{edit.table, edit.values, edit.column, printed.expression.empty() ? nullptr : &printed};
    if (edit.action == TBROWSEREDIT::INSERT) return InsertRecord(written, connection, operation.caller) == Inserted::all;

    const std::optional<TWHERE> where = Row_Condition(state, edit, operation);
    if (!where || !finds_one_row(edit.table, *where, operation)) return false;
    const bool deletes = edit.action == TBROWSEREDIT::DELETE;
    const bool is_done = deletes ? DeleteRecord(edit.table, *where, connection, operation.caller)
                                 : UpdateRecord(written, *where, connection, operation.caller);
    if (!is_done) return false;

    utility::RowNotes::Note& note = state.notes.change(state.page.rows_before + edit.row, connection.auto_commit);
    note.is_deleted = deletes;
    note.printed_row = std::move(printed.text);
    for (std::int32_t column = 1; std::cmp_less_equal(column, edit.table.descriptions.size()); ++column) {
        if (edit.writes(column)) note.values[column] = edit.value(column);
    }
    Show_Edit(state.page.page, edit);
    return true;
}

} // namespace nrstruct_sql
