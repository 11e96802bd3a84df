#include "quillon/reports/refresh.h"

#include <memory>
#include <set>
#include <utility>
#include <vector>

#include "messages/m-db/requests.h"
#include "quillon/reports/calltabtrigger.h"
#include "quillon/state/handle_registry.h"
#include "quillon/state/process_state.h"
#include "quillon/state/queued_request.h"

namespace utility {

namespace {

bool wants_refresh(const TTRANSDETAIL& handle, const TREFRESHPAR& refresh) {
    return !handle.Doomed && (refresh.user == 0 || handle.user == refresh.user) && handle.auto_refresh;
}

} // namespace

bool Forward_Refresh(const std::shared_ptr<TTRANSDETAIL>& browser, const std::shared_ptr<const TREFRESHBATCH>& batch) {
    auto message = std::make_unique<m::db::CREFRESHTAB>();
    message->DbTableId = browser->table->id;
    message->TransactId = batch->TransactId;
    message->Comment = batch->Comment;
    auto request = std::make_unique<TMSGQUEUEEL>(std::move(message));
    request->table = browser->table;
    request->handle = browser;
    request->refresh = batch;
    request->kernel_connection = browser->kernel_connection;
    return Queue_Request(*browser->con, request);
}

std::int32_t Refresh_Table(const TREFRESHPAR& refresh) {
    using m::registertabtrigger::TTABOPERATION;
    if (const auto table = Find_Table(refresh.table_id)) ++table->changes; // first, see pages/open.cpp
    auto browsers = Trans_Browsers(refresh.table_id);
    std::erase_if(browsers, [&](const auto& browser) { return !wants_refresh(*browser, refresh); });
    std::int32_t forwarded = 0;
    {
        const auto batch = std::make_shared<const TREFRESHBATCH>(refresh.TransactId, refresh.Comment, refresh.priority);
        for (const auto& browser : browsers) forwarded += Forward_Refresh(browser, batch) ? 1 : 0;
    }
    calltabtrigger::Execute_Operation(refresh.table_id,
                                      refresh.refreshed ? TTABOPERATION::TAB_DB_REFRESH_TABLE : TTABOPERATION::TAB_CHANGED);
    return forwarded;
}

void Refresh_All_Tables(const std::string& Comment) {
    std::set<std::uint32_t> watched = Trans_Browser_Tables();
    watched.merge(calltabtrigger::Tables_With_Trigger());
    for (const std::uint32_t table : watched) {
        if (Find_Table(table)) Refresh_Table({.table_id = table, .Comment = Comment, .refreshed = true});
    }
}

TCOMMITREFRESH Refresh_After_Commit(TCONDETAIL& con, const std::string& Comment) {
    const std::set<std::uint32_t> changed = std::exchange(con.changed_tables, {});
    TCOMMITREFRESH result{.tables = static_cast<std::int32_t>(changed.size())};
    for (const std::uint32_t table : changed) result.refreshes += Refresh_Table({.table_id = table, .Comment = Comment});
    return result;
}

std::int32_t Refresh_After_End(const TTRANSDETAIL& handle) {
    if (!Process_Is_Active() || !handle.refresh_pending) return 0;
    return Refresh_Table(
        {.table_id = handle.table->id, .Comment = "Triggered by " + std::string(Close_Label(handle.kind)) + handle.comment});
}

} // namespace utility
