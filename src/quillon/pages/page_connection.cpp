// The operations of a script on its page connection: it reads a page, or changes a row. The script refers to a row by the
// number of its page and its number on the page.
//
// After a failure, the connection is not repaired here and the SELECT is not executed again. The script relies on its row
// numbers, so it must connect again itself.
#include <memory>
#include <string>
#include <utility>

#include "foundation/text/numbers/image.h"
#include "messages/m-db/answers.h"
#include "quillon/pages/browser.h"
#include "quillon/pages/executors.h"
#include "quillon/pages/page_edit.h"
#include "quillon/reports/refresh.h"
#include "quillon/state/db_log.h"
#include "quillon/tables/rows/table_request.h"

namespace utility {

using namespace nrstruct_sql;
using m::db::TDBOPERATION;
using m::o::TBROWSEREDIT;
using mess32::TRESULTCODE;
using mess32::TTRANSSTATUS;

namespace {

class PgControl {
public:
    PgControl(Worker& worker, const m::db::CPG_CTRLMSG& request, TOPENHANDLE& handle)
        : worker_(worker), con_(worker.con), request_(request), handle_(handle), state_(*handle.browser),
          label_(Pg_Operation_Image(request.operation)) {}

    void run() {
        Db_Trace(con_, [&] { return label_ + " BEG"; });
        const bool reads = request_.operation == TDBOPERATION::DB_READ;
        if (const auto refusal = Check_Handle(worker_, handle_, label_, reads ? Need::read : Need::write)) {
            worker_.refuse(*refusal);
        } else if (!state_.has_result() || (con_.transaction.is_void && con_.driver.rollback_closes_cursors)) {
            worker_.refuse_with_sql_error(TRESULTCODE::QLN_CONNECTION_BROKEN_ERROR);
        } else {
            worker_.set_context(context_kind(), request_.TransactId, handle_.Det->owner);
            reads ? read() : write();
        }
        Db_Trace(con_, [&] { return label_ + " END"; });
    }

private:
    void at(int number) const { worker_.at(U_DATABASEPGCONTROL(number)); }

    TCONTEXTKIND context_kind() const {
        if (request_.operation == TDBOPERATION::DB_INSUPD) return TCONTEXTKIND::UNDEF;
        return static_cast<TCONTEXTKIND>(enumeration::code(TCONTEXTKIND::PG_READ) + enumeration::code(request_.operation));
    }

    // Returns true if the page connection is lost. The database connection is only checked if something has failed on it.
    bool Drop_Broken_Page_Connection() {
        at(3);
        if (con_.broken && state_.select->select.statement && IsConnectionBroken(con_))
            CloseDatabase(con_, true, worker_.caller());
        const bool is_lost = !state_.select->select.statement;
        if (is_lost) FreeSelectStmt(con_, std::move(state_.select));
        at(4);
        return is_lost;
    }

    void fail(TRESULTCODE result) {
        Refusal refusal = After_SQL_Error(result);
        if (Drop_Broken_Page_Connection()) refusal.result = TRESULTCODE::QLN_CONNECTION_BROKEN_ERROR;
        worker_.refuse(refusal);
    }

    // --- reading

    bool read_page() {
        at(1);
        const PageRead read = ReadPage(state_, *handle_.columns, {Direction::page, request_.pageNr},
                                       PageReader::page_connection, con_, worker_.caller());
        at(2);
        return read == PageRead::done;
    }

    void read() {
        if (!read_page()) return fail(TRESULTCODE::ODBC_ERROR);
        if (Drop_Broken_Page_Connection()) return worker_.refuse_with_sql_error(TRESULTCODE::QLN_CONNECTION_BROKEN_ERROR);
        auto answer =
            Status_Answer<m::db::CDB_ANSREADMSG>(request_.TransactId, {.result = TRESULTCODE::OK}, TTRANSSTATUS::TR_SUCCESS);
        answer->Rows = global::qln::CBLOB_DBVAL::Set_Value(state_.page.page);
        answer->counter = m::db::CDB_ANSREADMSG::last_block;
        worker_.answer(std::move(answer));
    }

    // --- writing

    enum class Row : std::uint8_t { on_page, behind_the_end, out_of_reach, unreadable };

    // Brings the cursor to the page with the row.
    Row Ensure_Page_Row() {
        const std::int32_t row = request_.rowInPage;
        if (request_.pageNr < 1 || row < 1 || row > state_.page_size) return Row::out_of_reach;
        const std::int64_t before = std::int64_t{request_.pageNr - 1} * state_.page_size;
        const auto is_held = [&] {
            return state_.page.rows_before == before && std::cmp_less_equal(row, state_.current_rows.size());
        };
        const auto is_behind = [&] { return before + row > state_.select->total_rows; };
        if (is_held()) return Row::on_page;
        if (is_behind() && state_.select->next_page != 0) return Row::behind_the_end; // reading would lose the present page
        con_.position = D_READPAGE(before_0);
        if (!read_page()) return Row::unreadable;
        return is_held() ? Row::on_page : is_behind() ? Row::behind_the_end : Row::out_of_reach;
    }

    bool has_structure(const char* consequence) const {
        if (request_.rowValue.kind() != global::TUNIVALKIND::REC) return false;
        const std::uint32_t of_value = request_.rowValue.record().word, of_table = handle_.columns->structure->id;
        if (of_value == of_table) return true;
        worker_.trace(label_ + " Structure definition HOBJ of condition value (" + number::image(of_value) + ") and table (" +
                      number::image(of_table) + ") differ, value cannot be " + consequence);
        return false;
    }

    // `position` is the first of two position codes.
    TRESULTCODE edit(TBROWSEREDIT action, int position) {
        if (action != TBROWSEREDIT::INSERT) {
            const Row row = Ensure_Page_Row();
            if (row == Row::unreadable) return TRESULTCODE::ODBC_ERROR;
            if (row == Row::behind_the_end && action == TBROWSEREDIT::DELETE) return TRESULTCODE::OK;
            if (row != Row::on_page) return TRESULTCODE::PAGE_ERROR;
        }
        at(position);
        const TRESULTCODE result = Edit_Page(worker_, handle_, {label_, action, request_.rowInPage, 0, request_.rowValue});
        at(position + 1);
        return result;
    }

    TRESULTCODE change() {
        constexpr TRESULTCODE misfit = TRESULTCODE::QLN_SEQUENCE_ERROR;
        switch (request_.operation) {
        case TDBOPERATION::DB_INSERT: return has_structure("inserted!") ? edit(TBROWSEREDIT::INSERT, 5) : misfit;
        case TDBOPERATION::DB_UPDATE: return has_structure("updated!") ? edit(TBROWSEREDIT::UPDATE, 7) : misfit;
        case TDBOPERATION::DB_DELETE: return edit(TBROWSEREDIT::DELETE, 9);
        default: return TRESULTCODE::OK; // no row is changed, but the table's browsers are refreshed
        }
    }

    void write() {
        const TRESULTCODE result = change();
        if (result != TRESULTCODE::OK) return fail(result);
        if (con_.auto_commit) {
            refresh_others();
        } else {
            con_.changed_tables.insert(handle_.Det->table->id); // the commit refreshes them
        }
        worker_.answer(Status_Answer<m::CTRANSSTATUS>(request_.TransactId, {.result = result}, TTRANSSTATUS::TR_SUCCESS));
    }

    void refresh_others() const {
        const std::int32_t refreshes = Refresh_Table(
            {.table_id = handle_.Det->table->id, .Comment = "Triggered by " + label_ + " " + handle_.Det->comment});
        if (refreshes > 0) Db_Trace(con_, label_ + " triggered" + number::image(refreshes) + " refresh(s)");
    }

    Worker& worker_;
    TCONDETAIL& con_;
    const m::db::CPG_CTRLMSG& request_;
    TOPENHANDLE& handle_;
    TBROWSERSTATE& state_;
    const std::string label_;
};

} // namespace

void Exec_Pg_Ctrl(Worker& worker, const m::db::CPG_CTRLMSG& request, TMSGQUEUEEL&) {
    if (!enumeration::is_listed(request.operation)) return worker.refuse({.result = TRESULTCODE::COMMAND_NOT_ACCEPT});
    TOPENHANDLE* const handle = Paged_Handle(worker, THANDLEKIND::PAGE);
    if (!handle) return worker.refuse({.result = TRESULTCODE::QLN_SEQUENCE_ERROR});
    PgControl(worker, request, *handle).run();
}

} // namespace utility
