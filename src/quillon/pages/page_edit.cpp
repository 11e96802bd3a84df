#include "quillon/pages/page_edit.h"

#include <algorithm>
#include <array>
#include <optional>
#include <string>
#include <utility>

#include "console/monitors/database_trace.h"
#include "foundation/text/numbers/image.h"
#include "process/threads/last_sql_error.h"
#include "quillon/nrstruct_sql/buffers/literal.h"
#include "quillon/pages/browser.h"
#include "quillon/pages/executors.h"
#include "quillon/pages/row_edit.h"
#include "quillon/state/db_log.h"
#include "quillon/tables/rows/column_parameter.h"
#include "quillon/tables/rows/constraints.h"
#include "quillon/tables/rows/table_request.h"
#include "values/global/record.h"

namespace utility {

using namespace nrstruct_sql;
using global::TUNIVAL;
using m::o::TBROWSEREDIT;
using mess32::TRESULTCODE;

namespace {

// Returns the new values as one row of the structure. If they do not fit the structure, returns no value, and the thread's last
// SQL error contains the reason.
std::optional<TUNIVAL> new_row(const TPAGEEDIT& edit, std::int32_t column, std::int32_t width) {
    const auto misfit = [&](const std::string& what) {
        threadvalue_errormsg::Set_SQL_Error(0, std::string(edit.label) + ": " + what + " for a structure of" +
                                                   number::image(width) + " columns");
        return std::nullopt;
    };
    if (column > width) return misfit("column" + number::image(column));
    if (column == 0) {
        const std::int32_t values = global::Rec_Rows(edit.value) < 1 ? 0 : global::Rec_Columns(edit.value);
        if (values != width) return misfit("a row of" + number::image(values) + " values");
        return global::Rec_Get_Row(edit.value, 1);
    }
    TUNIVAL row(global::TUNIVALKIND::REC);
    global::Rec_Set_Size(row, 1, width);
    global::Rec_Set_Element(row, edit.value, 1, column);
    return row;
}

void trace_missing_column(const TDBCONNECTION& connection, std::int32_t row, const TPAGEEDIT& edit) {
    if (!connection.debug) return;
    qln_trace::Trace_Data(connection.log, [&] {
        std::string text = "PositionedUpdate data (row" + number::image(row) + ",col" + number::image(edit.column) +
                           ",column missing in SQL):";
        Value_To_Sql_Literal(text, edit.value, connection.utc);
        return text;
    });
}

bool apply(TBROWSERSTATE& state, const RowEdit& edit, const Operation& operation) {
    // Some drivers can only insert a row if a page has been fetched.
    if (!state.edits_by_cursor || !state.has_result() || state.current_rows.empty())
        return Edit_By_Statement(state, edit, operation);
    switch (edit.action) {
    case TBROWSEREDIT::UPDATE: return PositionedUpdate(state, edit, operation);
    case TBROWSEREDIT::DELETE: return PositionedDelete(state, edit, operation);
    default: return PositionedInsert(state, edit, operation);
    }
}

} // namespace

TRESULTCODE Edit_Page(Worker& worker, TOPENHANDLE& handle, const TPAGEEDIT& edit) {
    TBROWSERSTATE& state = *handle.browser;
    const TTABLECOLUMNS& table = *handle.columns;
    if (edit.action != TBROWSEREDIT::INSERT && !state.has_row(edit.row)) return TRESULTCODE::PAGE_ERROR;

    const std::int32_t column = edit.action == TBROWSEREDIT::UPDATE ? std::max(edit.column, 0) : 0;
    std::optional<TUNIVAL> values(std::in_place);
    if (edit.action != TBROWSEREDIT::DELETE) {
        values = new_row(edit, column, static_cast<std::int32_t>(table.structure->columns.size()));
        if (!values || !Check_Not_Null_Constraints(worker.con, edit.label, table, *values, column)) {
            worker.trace(threadvalue_errormsg::SQLERROR_ATTRIBUTE);
            return TRESULTCODE::ODBC_ERROR;
        }
        if (column != 0 && !Has_Column(table, column)) {
            trace_missing_column(worker.con, state.page.rows_before + edit.row, edit);
            return TRESULTCODE::OK;
        }
    }

    worker.Retry = false; // a repair would lose the result, and the row's number would have no meaning
    const Caller caller = worker.caller();
    const RowEdit row_edit{edit.action, table, edit.row, column, *values};
    return apply(state, row_edit, {worker.con, caller}) ? TRESULTCODE::OK : TRESULTCODE::ODBC_ERROR;
}

// --- of a browser

namespace {

struct Action {
    std::string_view name;
    TCONTEXTKIND kind;
    int position; // the first of two position codes
};

// In the order of the codes of TBROWSEREDIT.
constexpr std::array<Action, 3> actions{{{"PageUpdate", TCONTEXTKIND::PG_REC_UPDATE, 7},
                                         {"PageDelete", TCONTEXTKIND::PG_REC_DELETE, 9},
                                         {"PageInsert", TCONTEXTKIND::PG_REC_INSERT, 11}}};

// Executes the SELECT again before an insert, because the browser has lost its result. An insert needs no row of the old
// result. The user does not receive the new page. If it differs from the page that the user sees, it is not kept, and its rows
// cannot be edited until the next command has sent a page.
bool execute_again(Worker& worker, TOPENHANDLE& handle) {
    const TBROWSERSTATE& old = *handle.browser;
    worker.at(U_DATABASENEWVALUE(1));
    TPAGERESULT result = Execute_Page_Select(worker, {.query = old,
                                                      .columns = handle.columns,
                                                      .previous = &handle,
                                                      .wish = PageWish{Direction::row, old.page.rows_before + 1},
                                                      .executed = U_DATABASENEWVALUE(2),
                                                      .reading = U_DATABASENEWVALUE(5)});
    if (!result.state) return false;
    worker.at(U_DATABASENEWVALUE(6));
    const auto values = [](const TBROWSERSTATE& state) { return state.page.page.record().elements.elements(); };
    const bool is_the_same = result.read == PageRead::done && Shows_The_Same(values(*result.state), values(old));
    worker.at(U_DATABASENEWVALUE(3));
    if (is_the_same) {
        result.state->shown = std::move(handle.browser->shown);
        Replace_Result(worker.con, handle, std::move(result));
    } else {
        FreeSelectStmt(worker.con, std::move(result.state->select));
    }
    worker.at(U_DATABASENEWVALUE(4));
    return !Is_Not_Open(worker.con);
}

void edit_in_browser(Worker& worker, const m::o::DBSNV& request, const Action& action) {
    TOPENHANDLE* const handle = Paged_Handle(worker, THANDLEKIND::BROWSER);
    const bool inserts = request.Action == TBROWSEREDIT::INSERT;
    const bool needs_record = inserts || (request.Action == TBROWSEREDIT::UPDATE && request.Col < 1);
    if (!handle || (needs_record && request.value.kind() != global::TUNIVALKIND::REC))
        return worker.refuse({.result = TRESULTCODE::COMMAND_NOT_ACCEPT});
    if (const auto refusal = Check_Handle(worker, *handle, action.name, Need::write)) return worker.refuse(*refusal);

    const bool is_gone = handle->browser->condition != empty_condition && !handle->browser->has_result();
    if (is_gone && !inserts) return worker.refuse_with_sql_error(TRESULTCODE::QLN_CONNECTION_BROKEN_ERROR);
    const std::optional<std::int32_t> row = handle->browser->shown.present_place(request.Row, worker.request().arrival);
    if (!row) return worker.refuse({.result = TRESULTCODE::PAGE_ERROR});
    if (worker.make_ready() != Readiness::ready) return worker.refuse_with_sql_error(TRESULTCODE::DATABASE_OPEN_ERROR);
    worker.set_context(action.kind, *handle->Det);
    if (is_gone && !execute_again(worker, *handle)) return worker.refuse_with_sql_error(TRESULTCODE::DATABASE_OPEN_ERROR);

    worker.at(U_DATABASENEWVALUE(action.position));
    const TRESULTCODE result = Edit_Page(worker, *handle, {action.name, request.Action, *row, request.Col, request.value});
    worker.at(U_DATABASENEWVALUE(action.position + 1));
    if (result != TRESULTCODE::OK) return worker.refuse_with_sql_error(result);
    handle->Det->refresh_pending = true;
    if (request.TransactId == 0) return worker.needs_no_answer();
    auto answer = Status_Answer<m::CTRANSSTATUS>(request.TransactId, {.result = result}, mess32::TTRANSSTATUS::TR_SUCCESS);
    answer->header = request.header;
    worker.answer(std::move(answer));
}

} // namespace

void Exec_Page_Edit(Worker& worker, const m::o::DBSNV& request, TMSGQUEUEEL&) {
    if (!enumeration::is_listed(request.Action)) return worker.refuse({.result = TRESULTCODE::COMMAND_NOT_ACCEPT});
    const Action& action = actions[enumeration::code(request.Action)];
    Db_Trace(worker.con, [&] { return std::string(action.name) + " BEG"; });
    edit_in_browser(worker, request, action);
    Db_Trace(worker.con, [&] { return std::string(action.name) + " END"; });
}

} // namespace utility
