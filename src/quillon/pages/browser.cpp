#include "quillon/pages/browser.h"

#include <algorithm>
#include <limits>
#include <string>
#include <utility>

#include "quillon/tables/column_check.h"
#include "quillon/tables/rows/record_read.h"

namespace utility {

using namespace nrstruct_sql;

namespace {

// A driver may make a cursor read-only because of its SELECT, for example if this reads from a view. And with some drivers, the
// rows after a deleted row would get other numbers.
bool can_edit(const TDBCONNECTION& connection, const TSELECTSTMT& select) {
    if (connection.driver.cannot_edit_by_cursor) return false;
    SQLUINTEGER attributes = 0;
    SQLGetInfoW(connection.handle, SQL_KEYSET_CURSOR_ATTRIBUTES2, &attributes, sizeof attributes, nullptr);
    if (attributes & SQL_CA2_SENSITIVITY_DELETIONS) return false;
    SQLULEN concurrency = SQL_CONCUR_READ_ONLY;
    SQLGetStmtAttrW(select.select.statement.handle(), SQL_ATTR_CONCURRENCY, &concurrency, 0, nullptr);
    return concurrency != SQL_CONCUR_READ_ONLY;
}

// Returns false after a failure, which is reported.
bool execute(Worker& worker, const TPAGESELECT& wanted, TBROWSERSTATE& state) {
    const TPAGEQUERY& query = wanted.query;
    const TTABLECOLUMNS& table = *wanted.columns;
    TBROWSERSTATE* const previous = wanted.previous ? wanted.previous->browser.get() : nullptr;
    // If the columns have changed, the old statement is not used again, because it may still have their old types.
    const bool may_reuse = previous && wanted.previous->columns == wanted.columns;
    state.select = PrepareSelectStmt(may_reuse ? previous->select.get() : nullptr,
                                     {.table = table.qualified_name,
                                      .structure = table.structure->columns,
                                      .descriptions = table.descriptions,
                                      .condition = query.condition,
                                      .order = query.order_by,
                                      .bind = wanted.has_new_values || query.condition.find("#PAR#") != std::string::npos,
                                      .values = query.values,
                                      .rowset_size = query.page_size,
                                      .cursor = query.cursor},
                                     worker.con, worker.caller());
    if (!state.select) return false;
    state.edits_by_cursor = !query.cursor.read_only && can_edit(worker.con, *state.select);
    return true;
}

// Returns the page to read, as if the cursor of the new result were at the position of the old one.
PageWish go_on(const TBROWSERSTATE& old, TBROWSERSTATE& state, PageWish wish) {
    if (old.select && old.select->next_page != 0) {
        const bool is_relative = wish.direction == Direction::next || wish.direction == Direction::prior;
        return is_relative ? PageWish{Direction::page, Page_Info(*old.select, wish).page} : wish;
    }
    if (old.page.total_rows == 0 || !state.select) return wish;
    state.page.total_rows = state.select->total_rows;
    state.page.rows_before = std::min(old.page.rows_before, state.page.total_rows);
    state.page.rows_on_page = std::min(old.page.rows_on_page, state.page.total_rows - state.page.rows_before);
    state.page.rows_after = state.page.total_rows - state.page.rows_before - state.page.rows_on_page;
    return wish;
}

std::unique_ptr<m::o::DBNV> message_without_page(const TOPENHANDLE& browser, const mess32::THEADER& header) {
    auto message = std::make_unique<m::o::DBNV>();
    message->header = header;
    message->id = browser.Det->table->id;
    message->ConnectId = browser.Det->id;
    message->key_columns = browser.Det->table->definition.get()->table.key_columns;
    return message;
}

} // namespace

TOPENHANDLE* Paged_Handle(const Worker& worker, THANDLEKIND kind) {
    TOPENHANDLE* const handle = worker.handle();
    return handle && handle->Det->kind == kind && handle->browser ? handle : nullptr;
}

std::int32_t Page_Size(const TCONDETAIL& con, std::int32_t wanted) {
    return std::min({wanted, con.parameters().MR, std::int32_t{std::numeric_limits<std::int16_t>::max()}});
}

TTABLESTORAGE Table_Storage(Worker& worker, TTABLEDETAIL& table, const TTABLECOLUMNS& columns) {
    if (const auto known = table.storage.get(); known && known->columns.get() == &columns) return *known;
    const TTABLETYPE type = Get_Table_Type(columns.table->table.table_name, worker.con, worker.caller());
    const TTABLESTORAGE storage{.columns = table.columns.get(), .is_index_organized = type == TTABLETYPE::TT_IOT};
    const bool is_sure = !worker.con.broken; // otherwise, the query may have failed
    if (is_sure && storage.columns.get() == &columns) table.storage.set(storage);
    return storage;
}

// --- executing

TPAGERESULT Execute_Page_Select(Worker& worker, const TPAGESELECT& select) {
    const bool shows_nothing = select.wish && select.query.condition == empty_condition;
    TPAGERESULT result{.state = nullptr, .columns = select.columns};
    commit_pending_changes(worker.con);
    worker.con.only_reads = select.query.cursor.read_only;
    const std::uint8_t executing = worker.con.utility_position;
    do {
        worker.at(executing);
        result.state = std::make_unique<TBROWSERSTATE>(TBROWSERSTATE{select.query});
        TBROWSERSTATE& state = *result.state;
        const bool has_result = shows_nothing || execute(worker, select, state);
        worker.at(select.executed);
        if (!has_result) return {};
        if (!select.wish) {
            result.read = PageRead::done;
            break;
        }
        const PageWish wish = select.goes_on ? go_on(*select.previous->browser, state, *select.wish) : *select.wish;
        worker.at(select.reading);
        result.read = ReadPage(state, *select.columns, wish, PageReader::browser, worker.con, worker.caller());
    } while (result.read == PageRead::repaired);
    return result;
}

void Replace_Result(TCONDETAIL& con, TOPENHANDLE& handle, TPAGERESULT result) {
    if (handle.browser) {
        result.state->request_header = handle.browser->request_header;
        FreeSelectStmt(con, std::move(handle.browser->select));
    }
    handle.browser = std::move(result.state);
    handle.columns = std::move(result.columns);
    handle.opening = con.opening;
}

std::shared_ptr<const TTABLECOLUMNS> Columns_For_Refresh(Worker& worker, TTABLEDETAIL& table) {
    const TDBDETAIL& database = *worker.con.database;
    auto columns = Test_Table_Columns(table, database, worker.con, worker.caller());
    return columns && columns->structure ? columns : nullptr;
}

bool Make_Way_For_Refresh(Worker& worker, TBROWSERSTATE& browser, std::uint8_t position) {
    TCONDETAIL& con = worker.con;
    worker.at(position++);
    if (con.transaction.commit_pending && !commit_changes(con)) return false;
    worker.at(position++);
    if (!con.driver.commits_edits_later) return true;
    worker.at(position++);
    FreeSelectStmt(con, std::move(browser.select));
    worker.at(position);
    return true;
}

// --- answers

std::unique_ptr<m::o::DBNV> Page_Message(const TOPENHANDLE& browser, const mess32::THEADER& header) {
    const TPAGESTATE& page = browser.browser->page;
    auto message = message_without_page(browser, header);
    message->value = page.page;
    message->TotalRows = page.total_rows;
    message->rows_before = page.rows_before;
    message->rows_on_page = page.rows_on_page;
    message->rows_after = page.rows_after;
    message->page_read = page.is_read;
    return message;
}

void Send_Page_Answer(const TOPENHANDLE& browser, const mess32::THEADER& header, std::uint32_t user) {
    auto message = message_without_page(browser, header);
    message->value = Empty_Page(*browser.columns);
    Send({.message = std::move(message), .receiver = user});
}

Refusal Table_Refusal(mess32::TRESULTCODE result, const TTABLEDETAIL& table) {
    return {.result = result, .object_id = table.id, .object_name = std::string(table.definition.get()->name())};
}

} // namespace utility
