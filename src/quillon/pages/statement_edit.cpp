// Edits a row of a page with a separate statement. The statement must find exactly one row: the one on the page.
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "foundation/text/numbers/image.h"
#include "quillon/nrstruct_sql/diagnostics.h"
#include "quillon/nrstruct_sql/direct.h"
#include "quillon/pages/row_condition.h"
#include "quillon/pages/row_edit.h"
#include "quillon/tables/rows/record_read.h"
#include "quillon/tables/rows/record_write.h"

namespace nrstruct_sql {

namespace {

using m::o::TBROWSEREDIT;
using utility::TBROWSERSTATE;
using utility::TTABLECOLUMNS;

bool finds_one_row(const TTABLECOLUMNS& table, const TWHERE& where, const Operation& operation) {
    TDBCONNECTION& connection = operation.connection;
    commit_pending_changes(connection);
    const std::optional<std::int64_t> rows = Count_Rows_To_Write(table, where, operation);
    if (!rows) {
        undo_changes(connection);
        return false;
    }
    // End the transaction: if SQLite has read in it and another process commits, it refuses to write in it.
    end_reading(connection);
    if (*rows == 1) return true;
    connection.last_error = "[PageEdit] " + where.text;
    refuse(connection,
           "[PageEdit] found" + number::image(*rows) + " rows in table " + table.qualified_name + " where the page shows one",
           operation.caller);
    return false;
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
