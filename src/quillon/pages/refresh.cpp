// Refreshes a browser because its table has changed, without a command from its user.
#include <chrono>
#include <memory>
#include <utility>
#include <vector>

#include "client/connection/send.h"
#include "foundation/clocks/elapsed_time.h"
#include "process/threads/periodic_actions.h"
#include "quillon/pages/browser.h"
#include "quillon/pages/executors.h"
#include "quillon/pages/row_places.h"
#include "quillon/reports/refresh.h"
#include "quillon/state/db_log.h"

namespace utility {

using namespace nrstruct_sql;

namespace {

// Replaces the browser's columns, statement and page. If one of them fails, all of them stay as they are.
void renew(Worker& worker, TOPENHANDLE& handle) {
    TCONDETAIL& con = worker.con;
    TBROWSERSTATE& browser = *handle.browser;
    TTABLEDETAIL& table = *handle.Det->table;
    if (worker.make_ready() != Readiness::ready) return;
    const auto columns = Columns_For_Refresh(worker, table);
    if (!columns) return;
    if (!Make_Way_For_Refresh(worker, browser, U_REFRESHTAB(1))) return;
    worker.at(U_REFRESHTAB(4));
    worker.set_context(TCONTEXTKIND::PG_REFRESH_TABLE, *handle.Det);

    TPAGEQUERY query = browser;
    query.suit(Table_Storage(worker, table, *columns));
    worker.at(U_REFRESHTAB(5));
    TPAGERESULT result = Execute_Page_Select(worker, {.query = std::move(query),
                                                      .columns = columns,
                                                      .previous = &handle,
                                                      .wish = PageWish{Direction::row, browser.page.rows_before + 1},
                                                      .executed = U_REFRESHTAB(6),
                                                      .reading = U_REFRESHTAB(7)});
    if (!result.state) return;
    if (result.read == PageRead::done) {
        if (handle.Det->may_write) {
            auto places = Row_Places(browser, *handle.columns, *result.state, *result.columns);
            result.state->shown = std::move(browser.shown);
            result.state->shown.replace(std::move(places));
        }
        worker.at(U_REFRESHTAB(9));
        Replace_Result(con, handle, std::move(result));
        worker.at(U_REFRESHTAB(10));
    } else {
        worker.at(U_REFRESHTAB(11));
        FreeSelectStmt(con, std::move(result.state->select));
        worker.at(U_REFRESHTAB(12));
    }
}

bool is_defined(const TTABLEDETAIL& table) {
    return Find_Table(table.id) && Find_Structure(table.definition.get()->table.structure_id);
}

// Queues a refresh again when the last page of its browser has been written to the network.
class LaterRefresh final : public periodic_actions::CPACTION {
public:
    LaterRefresh(const TOPENHANDLE& handle, std::shared_ptr<const TREFRESHBATCH> batch)
        : written_(handle.last_refresh), browser_(handle.Det), batch_(std::move(batch)) {}

    bool Execute() override {
        if (*written_ == client::not_yet && !browser_->Doomed) return false;
        Forward_Refresh(browser_, batch_); // if the worker has ended, the browser has, too
        return true;
    }

private:
    const client::TimeToCome written_;
    const std::shared_ptr<TTRANSDETAIL> browser_;
    const std::shared_ptr<const TREFRESHBATCH> batch_;
};

// Whether the last page that the browser has got unasked still waits for the network.
bool has_page_waiting(const TOPENHANDLE& handle) { return handle.last_refresh && *handle.last_refresh == client::not_yet; }

// Gives the network a moment to send this page. It is counted from the first of the pages that have followed each other at
// once. So these cannot keep the network busy all the time, nor the worker, which can have many browsers.
void wait_for_network(const TOPENHANDLE& handle) {
    constexpr std::chrono::milliseconds moment{20};
    const auto rest = moment - std::chrono::nanoseconds(rt_util::Now() - handle.refreshed);
    client::Wait_Until(handle.last_refresh, std::chrono::ceil<std::chrono::milliseconds>(rest));
}

// The postponed refresh stands for all later changes, so it also keeps their batches until it is done, or will never be.
void postpone(TOPENHANDLE& handle, const std::shared_ptr<const TREFRESHBATCH>& batch) {
    const auto batches = std::make_shared<TREFRESHBATCHES>(1, batch);
    handle.postponed = batches;
    std::shared_ptr<const TREFRESHBATCH> owner_of_all(batches, batch.get());
    periodic_actions::Add(std::make_unique<LaterRefresh>(handle, std::move(owner_of_all)));
}

} // namespace

// This function only answers the browser. The batch of the refresh answers the process that has asked for it, after the last
// browser was refreshed.
void Exec_Browser_Refresh(Worker& worker, const m::db::CREFRESHTAB&, TMSGQUEUEEL& element) {
    const std::shared_ptr<TTRANSDETAIL>& wanted = element.handle;
    TOPENHANDLE* const handle = worker.con.handles.find(wanted->id);
    if (!handle || handle->Det != wanted || wanted->Doomed) return;
    // The last refresh has read the rows after this change.
    if (element.arrival < handle->renewed) return Db_Trace(worker.con, "DB_REFRESH_TABLE skipped");
    const auto batches = handle->postponed.lock();
    if (batches && batches->front() != element.refresh) {
        if (element.refresh->TransactId != 0) batches->push_back(element.refresh);
        return Db_Trace(worker.con, "DB_REFRESH_TABLE skipped");
    }
    // Nobody waits for these pages. If the table changes faster than the network can carry them, they would fill the queue, and
    // everybody's answers would wait behind them.
    const bool follows_at_once = has_page_waiting(*handle);
    if (follows_at_once) wait_for_network(*handle);
    if (has_page_waiting(*handle)) return postpone(*handle, element.refresh);
    handle->postponed.reset(); // later changes need another refresh
    if (!handle->browser || !wanted->auto_refresh) return;
    if (handle->browser->condition == empty_condition || !is_defined(*wanted->table)) return;

    handle->renewed = rt_util::Now();
    renew(worker, *handle);
    if (wanted->Doomed) return; // its client has ended it meanwhile, and may have another browser with this id
    const mess32::THEADER& header = handle->browser->request_header;
    auto page = Page_Message(*handle, header);
    const client::TimeToCome before = client::When_Written();
    worker.answer({std::move(page), header.priority, wanted->user});
    handle->last_refresh = client::When_Written();
    if (!follows_at_once) handle->refreshed = rt_util::Now();
    handle->browser->shown.note_sent(before, handle->last_refresh);
    worker.at(U_AFTERREFRESH(0));
}

} // namespace utility
