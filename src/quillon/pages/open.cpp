// Opens browsers and page connections.
#include <atomic>
#include <memory>
#include <string>
#include <utility>

#include "messages/m-db/answers.h"
#include "messages/m-o/notices.h"
#include "quillon/pages/browser.h"
#include "quillon/pages/executors.h"
#include "quillon/reports/refresh.h"
#include "quillon/state/db_log.h"
#include "quillon/tables/column_check.h"

namespace utility {

using namespace nrstruct_sql;
using mess32::TRESULTCODE;

namespace {

bool may_be_edited(const TTABLECOLUMNS& columns, std::uint8_t access_mode) {
    return columns.table->access_right() == TTABLEDEFINITION::read_and_write && access_mode > 1;
}

// Opens the handle and gives it its result. Returns null if another handle has this id.
TOPENHANDLE* open_with(Worker& worker, const THANDLEFACTS& facts, TPAGERESULT result) {
    TOPENHANDLE* const handle = worker.open_handle(facts);
    if (!handle) {
        FreeSelectStmt(worker.con, std::move(result.state->select));
        return nullptr;
    }
    Replace_Result(worker.con, *handle, std::move(result));
    return handle;
}

// Sets the mark of a table, which allows only one browser to edit it. A browser that replaces the present holder takes over its
// mark. If the browser is not opened after all, the destructor removes a mark that was set here.
class BrowserMark {
public:
    BrowserMark(TTABLEDETAIL& table, const TOPENHANDLE* replaced, bool is_wanted) : table_(table) {
        if (!is_wanted) return;
        static std::atomic<std::int64_t> count = 0;
        const std::int64_t mark = ++count;
        std::int64_t holder = 0;
        if (table.browser.compare_exchange_strong(holder, mark)) {
            obtained_ = set_here_ = mark;
        } else if (replaced && replaced->Det->browser_mark == holder) {
            obtained_ = holder;
        }
    }
    BrowserMark(const BrowserMark&) = delete;
    BrowserMark& operator=(const BrowserMark&) = delete;
    ~BrowserMark() {
        if (set_here_ != 0) Release_Browser_Mark(table_, set_here_);
    }

    std::int64_t obtained() const { return obtained_; } // 0: the browser must not edit the table
    void keep() { set_here_ = 0; }

private:
    TTABLEDETAIL& table_;
    std::int64_t obtained_ = 0, set_here_ = 0;
};

class BrowserOpen {
public:
    BrowserOpen(Worker& worker, const m::o::CGETDBP& request, const std::shared_ptr<TTABLEDETAIL>& table)
        : worker_(worker), con_(worker.con), request_(request), table_(table) {}

    void run() {
        const TRESULTCODE result = open();
        if (result == TRESULTCODE::OK) return;
        at(20);
        worker_.refuse({.result = result}); // the mark has been removed by now
    }

private:
    void at(int number) const { worker_.at(U_GETDATABASEDATA(number)); }

    TRESULTCODE open() {
        at(1);
        const Readiness readiness = worker_.make_ready();
        at(2);
        if (readiness != Readiness::ready) return TRESULTCODE::DATABASE_OPEN_ERROR;
        at(3);
        const auto columns = Test_Table_Columns(*table_, *con_.database, con_, worker_.caller());
        if (!columns) {
            at(4);
            return After_Failed_Check(worker_, *table_).result;
        }
        if (!columns->structure) return TRESULTCODE::FATAL_ERROR;
        at(5);
        const TTABLESTORAGE storage = Table_Storage(worker_, *table_, *columns);
        if (storage.is_index_organized) {
            at(6);
            Db_Trace(con_, "Oracle has problems with ReadPage operation on IndexOrganizedTables, can crash application=>I "
                           "refuse to open table " +
                               std::string(columns->table->name()));
            return TRESULTCODE::FATAL_ERROR;
        }
        at(7);
        BrowserMark mark(*table_, con_.handles.find(request_.TransactId),
                         request_.TransactId != 0 && may_be_edited(*columns, request_.access_mode));
        at(8);
        worker_.set_context(TCONTEXTKIND::PG_INITIALIZE, request_.TransactId, owner());
        if (request_.Condition == empty_condition) at(9);
        const std::int64_t changes = table_->changes;
        TPAGERESULT result = first_page(columns, storage, mark.obtained() != 0);
        if (!result.state) return TRESULTCODE::FATAL_ERROR;
        at(14);
        const PageRead read = result.read;
        if (read == PageRead::failed) {
            at(15);
            FreeSelectStmt(con_, std::move(result.state->select));
            return TRESULTCODE::PAGE_ERROR;
        }

        at(16);
        TOPENHANDLE* const browser = open_with(worker_, facts(*columns, mark.obtained()), std::move(result));
        if (!browser) return TRESULTCODE::OBJECT_ALLREADY_EXIST;
        at(17);
        mark.keep();
        browser->Det->auto_refresh = request_.browse_option;
        browser->browser->request_header = request_.header;
        at(18);
        answer(*browser, read);
        if (table_->changes != changes && browser->Det->auto_refresh) refresh(browser->Det);
        return TRESULTCODE::OK;
    }

    m::db::TOWNER owner() const { return {request_.User, 0}; }

    TPAGERESULT first_page(const std::shared_ptr<const TTABLECOLUMNS>& columns, const TTABLESTORAGE& storage,
                           bool may_write) const {
        TPAGEQUERY query{.page_size = Page_Size(con_, request_.PageSize),
                         .condition = request_.Condition,
                         .order_by = request_.OrderBy,
                         .values = {request_.values.begin(), request_.values.end()},
                         .cursor = {.read_only = !may_write}};
        query.suit(storage);
        return Execute_Page_Select(worker_, {.query = std::move(query),
                                             .columns = columns,
                                             .has_new_values = true,
                                             .wish = PageWish{Direction::first},
                                             .executed = U_GETDATABASEDATA(10),
                                             .reading = U_GETDATABASEDATA(13)});
    }

    THANDLEFACTS facts(const TTABLECOLUMNS& columns, std::int64_t mark) const {
        return {.id = request_.TransactId,
                .kind = THANDLEKIND::BROWSER,
                .dbTransId = con_.connect_id,
                .table = table_,
                .name = std::string(columns.table->name()),
                .comment = request_.Comment,
                .owner = owner(),
                .user = request_.User,
                .may_write = mark != 0,
                .browser_mark = mark};
    }

    // If the first page cannot be shown, the browser is opened anyway, because the user may be able to see the other pages.
    void answer(const TOPENHANDLE& browser, PageRead read) const {
        const TTABLEDEFINITION& definition = *browser.columns->table;
        const std::uint32_t priority = request_.header.priority;
        auto opened = std::make_unique<m::o::COBJOPENRESP>();
        opened->header = request_.header;
        opened->object = Db_Object_Info(definition.object, browser.browser->page.page);
        opened->access_mode = browser.Det->may_write ? 2 : 1;
        opened->flag = definition.table.flag;
        worker_.answer({std::move(opened), priority, request_.User, request_.TransactId});
        if (read == PageRead::bad_value)
            CErrCodeResp(request_.User, request_.header, Table_Refusal(TRESULTCODE::PAGE_ERROR, *table_));
        Send({Page_Message(browser, request_.header), priority, request_.User});
    }

    // The table has changed before others could know this browser, but perhaps after its rows were selected.
    void refresh(const std::shared_ptr<TTRANSDETAIL>& browser) const {
        const std::string comment = "Changed while the browser was opened";
        Forward_Refresh(browser, std::make_shared<const TREFRESHBATCH>(0, comment, request_.header.priority));
    }

    Worker& worker_;
    TCONDETAIL& con_;
    const m::o::CGETDBP& request_;
    const std::shared_ptr<TTABLEDETAIL>& table_;
};

// Returns the page connection with this id, which the new one replaces; null if there is none.
TOPENHANDLE* earlier_connection(TCONDETAIL& con, std::int32_t id) {
    TOPENHANDLE* const handle = con.handles.find(id);
    return handle && handle->Det->kind == THANDLEKIND::PAGE ? handle : nullptr;
}

} // namespace

void Exec_Browser_Open(Worker& worker, const m::o::CGETDBP& request, TMSGQUEUEEL& element) {
    BrowserOpen(worker, request, element.table).run();
}

void Exec_Pg_Connect(Worker& worker, const m::db::CPG_CONNECTMSG& request, TMSGQUEUEEL& element) {
    TCONDETAIL& con = worker.con;
    TTABLEDETAIL& table = *element.table;
    worker.at(U_DATABASEPGCONNECT(1));
    const Readiness readiness = worker.make_ready();
    worker.at(U_DATABASEPGCONNECT(2));
    if (readiness == Readiness::lost) return worker.refuse({.result = TRESULTCODE::QLN_CONNECTION_BROKEN_ERROR});
    if (readiness != Readiness::ready) return worker.refuse_with_sql_error(TRESULTCODE::DATABASE_OPEN_ERROR);

    worker.at(U_DATABASEPGCONNECT(4));
    const auto columns = Test_Table_Columns(table, *con.database, con, worker.caller());
    worker.at(U_DATABASEPGCONNECT(5));
    if (!columns) return worker.refuse_with_sql_error(After_Failed_Check(worker, table).result);
    if (!columns->structure) return worker.refuse({.result = TRESULTCODE::OBJECT_NOT_FOUND});
    const bool may_write = may_be_edited(*columns, request.accessMode);
    TPAGEQUERY query{.page_size = Page_Size(con, request.pgSize),
                     .condition = request.where,
                     .order_by = request.orderBy,
                     .cursor = {.forward_only = request.Mode != 0, .read_only = !may_write}};
    query.suit(Table_Storage(worker, table, *columns));

    worker.at(U_DATABASEPGCONNECT(6));
    worker.set_context(TCONTEXTKIND::PG_CONNECT, request.TransactId, request.idOwner);
    TOPENHANDLE* const earlier = earlier_connection(con, request.TransactId);
    TPAGERESULT result = Execute_Page_Select(
        worker, {.query = std::move(query), .columns = columns, .previous = earlier, .executed = U_DATABASEPGCONNECT(7)});
    if (!result.state) return worker.refuse(worker.failure(AfterRepair::ordinary_error));

    const TOPENHANDLE* const handle = open_with(worker,
                                                {.id = request.TransactId,
                                                 .kind = THANDLEKIND::PAGE,
                                                 .dbTransId = con.connect_id,
                                                 .table = element.table,
                                                 .name = earlier ? earlier->Det->name : std::string(columns->table->name()),
                                                 .comment = earlier ? earlier->Det->comment : request.Comment,
                                                 .owner = earlier ? earlier->Det->owner : request.idOwner,
                                                 .may_write = may_write},
                                                std::move(result));
    if (!handle) return worker.refuse({.result = TRESULTCODE::OBJECT_ALLREADY_EXIST});
    if (request.TransactId == 0) return worker.needs_no_answer();
    auto answer = Status_Answer<m::db::CPG_ANSCONNECTMSG>(request.TransactId, {.result = TRESULTCODE::OK},
                                                          mess32::TTRANSSTATUS::TR_SUCCESS);
    answer->TransactId = request.TransactId;
    answer->ConnectId = columns->structure->id;
    answer->RowCount = handle->browser->select->total_rows;
    worker.answer(std::move(answer));
}

} // namespace utility
