// Edits a row of a page with a separate statement. The statement must find exactly one row: the one on the page.
#include <algorithm>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "foundation/text/numbers/image.h"
#include "quillon/nrstruct_sql/diagnostics.h"
#include "quillon/nrstruct_sql/direct.h"
#include "quillon/pages/page_read.h"
#include "quillon/pages/row_condition.h"
#include "quillon/pages/row_edit.h"
#include "quillon/tables/rows/record_read.h"
#include "quillon/tables/rows/record_write.h"

namespace nrstruct_sql {

namespace {

using m::o::TBROWSEREDIT;
using utility::TBROWSERSTATE;
using utility::TTABLECOLUMNS;

// Returns no value after a failure, which is reported.
std::optional<std::int64_t> count_rows(const TTABLECOLUMNS& table, const TWHERE& where, const Operation& operation) {
    const std::optional<std::int64_t> rows = Count_Rows_To_Write(table, where, operation);
    if (rows) {
        // End the transaction: if SQLite has read in it and another process commits, it refuses to write in it.
        end_reading(operation.connection);
    } else {
        undo_changes(operation.connection);
    }
    return rows;
}

bool finds_one_row(const TTABLECOLUMNS& table, const TWHERE& where, const Operation& operation) {
    TDBCONNECTION& connection = operation.connection;
    commit_pending_changes(connection);
    const std::optional<std::int64_t> rows = count_rows(table, where, operation);
    if (!rows) return false;
    if (*rows == 1) return true;
    connection.last_error = "[PageEdit] " + where.text;
    refuse(connection,
           "[PageEdit] found" + number::image(*rows) + " rows in table " + table.qualified_name + " where the page shows one",
           operation.caller);
    return false;
}

// Makes the note that the row has after the edit.
utility::RowNotes::Note note_after(const TBROWSERSTATE& state, const RowEdit& edit) {
    const utility::RowNotes::Note* const earlier = state.notes.find(state.page.rows_before + edit.row);
    utility::RowNotes::Note note = earlier ? *earlier : utility::RowNotes::Note();
    note.is_deleted = edit.action == TBROWSEREDIT::DELETE;
    for (std::int32_t column = 1; std::cmp_less_equal(column, edit.table.descriptions.size()); ++column) {
        if (edit.writes(column)) note.values[column] = edit.value(column);
    }
    return note;
}

// Whether another row already has the values by which the updated row is going to be found. If the database changes the updated
// row further, for example by a trigger or ON UPDATE CURRENT_TIMESTAMP, a later edit would find only the other row. Returns no
// value after a failure, which is reported.
std::optional<bool> will_be_lost(const TBROWSERSTATE& state, const RowEdit& edit, const utility::RowNotes::Note& note,
                                 const Operation& operation) {
    const auto shown = Page_Row(state.page.page, edit.row);
    const auto changes = [&](std::int32_t column) {
        if (!edit.writes(column)) return false;
        const global::TUNIVALELEM &value = edit.value(column), &old_value = shown[static_cast<std::size_t>(column - 1)];
        const auto valid = global::TSTATUSBIT::VALID;
        return value.status.has(valid) != old_value.status.has(valid) || value.payload() != old_value.payload();
    };
    if (std::ranges::none_of(Identifying_Columns(edit.table), changes)) return false;
    const std::optional<TWHERE> where = Others_Condition(state, edit, note, operation);
    const std::optional<std::int64_t> rows = where ? count_rows(edit.table, *where, operation) : std::nullopt;
    return rows ? std::optional(*rows > 0) : std::nullopt;
}

// Counts PostgreSQL's rules that replace an update of this table, or of a table behind this view. If such a rule returns
// nothing, the server refuses an update with RETURNING.
constexpr std::string_view count_of_update_rules = R"(WITH RECURSIVE
    relations AS (SELECT CAST(CAST(CAST(? AS text) AS regclass) AS oid) AS id
                  UNION SELECT refobjid FROM relations, pg_rewrite AS shown, pg_depend
                        WHERE ev_class = id AND ev_type = '1' AND objid = shown.oid
                          AND classid = CAST('pg_rewrite' AS regclass) AND refclassid = CAST('pg_class' AS regclass))
    SELECT count(*) FROM pg_rewrite WHERE ev_class IN (TABLE relations) AND ev_type = '2' AND is_instead)";

// Returns no value after a failure, which is reported.
std::optional<bool> has_update_rules(const TTABLECOLUMNS& table, const Operation& operation) {
    Parameters name;
    Statement statement; // destroyed before the name
    std::int64_t rules = 0;
    const auto run = [&] {
        SQLRETURN result = MyAllocStmt(operation.connection, statement);
        if (result != SQL_SUCCESS) return result;
        if (!Bind_Texts(operation.connection, statement, {table.qualified_name}, name)) return SQLRETURN{SQL_ERROR};
        result = statement.execute(SqlText(count_of_update_rules));
        return SQL_SUCCEEDED(result) ? Fetch_Integer(operation.connection, statement, rules) : result;
    };
    const Outcome outcome =
        operation.step({.report = true}, statement, run, [&] { return "[PageEdit] the rules of " + table.qualified_name; });
    if (outcome != Outcome::done) return std::nullopt;
    return rules > 0;
}

} // namespace

bool Edit_By_Statement(TBROWSERSTATE& state, const RowEdit& edit, const Operation& operation) {
    TDBCONNECTION& connection = operation.connection;
    TWRITTENROWS written{edit.table, edit.values, edit.column};
    if (edit.action == TBROWSEREDIT::INSERT) return InsertRecord(written, connection, operation.caller) == Inserted::all;

    const std::optional<TWHERE> where = Row_Condition(state, edit, operation);
    if (!where || !finds_one_row(edit.table, *where, operation)) return false;
    const bool deletes = edit.action == TBROWSEREDIT::DELETE;
    TRETURNEDTEXT printed{.expression = deletes ? "" : Printed_Row(edit.table, connection)};
    if (!printed.expression.empty()) {
        const std::optional<bool> has_rules = has_update_rules(edit.table, operation);
        if (!has_rules) {
            undo_changes(connection);
            return false;
        }
        if (!*has_rules) written.returned = &printed;
    }
    utility::RowNotes::Note note = note_after(state, edit);
    if (!deletes && !written.returned) {
        const std::optional<bool> is_lost = will_be_lost(state, edit, note, operation);
        if (!is_lost) return false;
        note.is_lost = *is_lost;
    }
    const bool is_done = deletes ? DeleteRecord(edit.table, *where, connection, operation.caller)
                                 : UpdateRecord(written, *where, connection, operation.caller);
    if (!is_done) return false;

    note.printed_row = std::move(printed.text);
    state.notes.change(state.page.rows_before + edit.row, connection.auto_commit) = std::move(note);
    Show_Edit(state.page.page, edit);
    return true;
}

} // namespace nrstruct_sql
