#include "quillon/state/handle_registry.h"

#include <array>
#include <cstdint>
#include <limits>
#include <map>
#include <mutex>
#include <utility>

#include "console/monitors/action_monitor.h"
#include "foundation/containers/ordered_table.h"
#include "platform/lock_order.h"
#include "process/texts/text_fields.h"
#include "quillon/state/queued_request.h"

namespace utility {

namespace {

struct CTRANSACTEX {
    std::int32_t id = 0;
    std::shared_ptr<TTRANSDETAIL> Det;
    std::int32_t key() const { return id; }
};

using BrowserKey = std::pair<std::uint32_t, std::int32_t>; // the ids of table and handle

struct Registry {
    platform::OrderedMutex lock{platform::LockPlace::transactions};
    table::tree::TTREE<CTRANSACTEX> handles;
    std::map<BrowserKey, std::shared_ptr<TTRANSDETAIL>> browsers; // the handles that are browsers
    actionmonitor::TransactionMonitor monitor;
};

Registry& registry() {
    static Registry& only = *new Registry;
    return only;
}

std::string address(const TTRANSDETAIL& handle) {
    const auto number = static_cast<std::uint32_t>(reinterpret_cast<std::uintptr_t>(&handle));
    return strutils::Hex_Image_Padded(static_cast<std::int32_t>(number), 8, '0');
}

bool has_ended(const TCONDETAIL& con) { return con.state == TCONNECTSTATE::ZOMBIE; }

std::shared_ptr<TTRANSDETAIL> find(std::int32_t id) {
    const std::scoped_lock guard(registry().lock);
    const CTRANSACTEX* const stored = registry().handles.Get(id);
    return stored && !has_ended(*stored->Det->con) ? stored->Det : nullptr;
}

// Call this under the lock when `come` replaces `gone`. Either of them may be null.
void note_change(const TTRANSDETAIL* gone, const std::shared_ptr<TTRANSDETAIL>& come) {
    if (gone && gone->kind == THANDLEKIND::BROWSER) registry().browsers.erase({gone->table->id, gone->id});
    if (come && come->kind == THANDLEKIND::BROWSER) registry().browsers[{come->table->id, come->id}] = come;
}

void release_table(const TTRANSDETAIL& handle) {
    if (handle.table) Release_Browser_Mark(*handle.table, handle.browser_mark);
}

bool is_free(const TTRANSDETAIL& owner) { return owner.Doomed || has_ended(*owner.con); }

// Whoever ends a handle first marks the request that opens it or its database transaction, and then looks for it under the
// lock. So this function sees the mark, or the handle is found.
bool is_ended(const TTRANSDETAIL& handle, const TMSGQUEUEEL* request) {
    const TOPENHANDLE* const transaction = handle.dbTransId > 0 ? handle.con->handles.find(handle.dbTransId) : nullptr;
    return (request && request->has_ended) || (transaction && transaction->Det->Doomed);
}

bool insert(const std::shared_ptr<TTRANSDETAIL>& handle, const TMSGQUEUEEL* request) {
    CTRANSACTEX element{handle->id, handle};
    const std::scoped_lock guard(registry().lock);
    if (is_ended(*handle, request)) {
        handle->Doomed = true;
        release_table(*handle);
    }
    CTRANSACTEX* const stored = registry().handles.Get(handle->id);
    if (!stored) {
        registry().handles.Insert(std::move(element));
        note_change(nullptr, handle);
        return true;
    }
    if (stored->Det->con != handle->con && !is_free(*stored->Det)) return handle->Doomed;
    note_change(stored->Det.get(), handle);
    std::swap(*stored, element); // the old one is destroyed after the lock has been released
    return true;
}

} // namespace

std::string_view Close_Label(THANDLEKIND kind) {
    switch (kind) {
    case THANDLEKIND::TRANSACTION: return "DB_TRANS_CLOSE";
    case THANDLEKIND::BROWSER: return "Browser close";
    case THANDLEKIND::PAGE: return "PG_DISCONNECT";
    case THANDLEKIND::TABLE: return "DB_DISCONNECT";
    default: return "SQL_DISCONNECT";
    }
}

TTRANSDETAIL::TTRANSDETAIL(const THANDLEFACTS& facts, std::shared_ptr<TCONDETAIL> its_con)
    : THANDLEFACTS(facts), con(std::move(its_con)) {}

bool TTRANSDETAIL::may_write_now() const {
    if (!may_write || !table) return may_write;
    const auto present = Find_Table(table->id);
    return present && present->definition.get()->access_right() == TTABLEDEFINITION::read_and_write;
}

std::shared_ptr<TTRANSDETAIL> Trans_Find1(std::int32_t id) {
    auto handle = find(id);
    registry().monitor.Record_Transaction(id, handle ? "Find1 (TRUE)" : "Find1 (FALSE)", false);
    return handle;
}

std::shared_ptr<TTRANSDETAIL> Trans_Find2(std::int32_t id) {
    auto handle = find(id);
    // If there is no handle, nothing else would end the history of this id.
    registry().monitor.Record_Transaction(id, handle ? "Find2 (TRUE)" : "Find2 (FALSE)", !handle);
    return handle;
}

TOPENHANDLE* Trans_Insert_New(const std::shared_ptr<TTRANSDETAIL>& handle, const TMSGQUEUEEL* request) {
    Trans_Find1(handle->id); // this call only writes its trace
    const TOPENHANDLE* const present = handle->con->handles.find(handle->id);
    if (present && present->Det->kind == THANDLEKIND::TRANSACTION && handle->kind != THANDLEKIND::TRANSACTION) return nullptr;
    if (!insert(handle, request)) return nullptr;
    registry().monitor.Record_Transaction(handle->id, "New (" + address(*handle) + ")", false);
    registry().monitor.Record_Transaction(handle->id, "Insert", false);
    return &handle->con->handles.open(handle, handle->con->opening);
}

bool Trans_Doom(TTRANSDETAIL& handle) {
    if (handle.Doomed.exchange(true)) return false;
    release_table(handle);
    if (handle.kind == THANDLEKIND::TRANSACTION) {
        for (const auto& member : Trans_Apply([&](const TTRANSDETAIL& each) { return each.con == handle.con; }))
            Trans_Doom(*member);
    }
    return true;
}

void Trans_Free(const TTRANSDETAIL& handle) {
    release_table(handle);
    std::optional<CTRANSACTEX> removed; // destroyed after the lock has been released
    {
        const std::scoped_lock guard(registry().lock);
        const CTRANSACTEX* const stored = registry().handles.Get(handle.id);
        if (!stored || stored->Det.get() != &handle) return;
        removed = registry().handles.Remove(handle.id);
        note_change(&handle, nullptr);
    }
    registry().monitor.Record_Transaction(handle.id, "Delete", false);
    registry().monitor.Record_Transaction(handle.id, "Free (" + address(handle) + ")", true);
}

std::vector<std::shared_ptr<TTRANSDETAIL>> Trans_Apply(const std::function<bool(const TTRANSDETAIL&)>& is_wanted) {
    std::vector<std::shared_ptr<TTRANSDETAIL>> wanted;
    const std::scoped_lock guard(registry().lock);
    registry().handles.Iterate([&](const CTRANSACTEX& element) {
        if (is_wanted(*element.Det)) wanted.push_back(element.Det);
    });
    return wanted;
}

std::vector<std::shared_ptr<TTRANSDETAIL>> Trans_Browsers(std::uint32_t table_id) {
    std::vector<std::shared_ptr<TTRANSDETAIL>> found;
    const std::scoped_lock guard(registry().lock);
    const auto& all = registry().browsers;
    auto at = all.lower_bound({table_id, std::numeric_limits<std::int32_t>::min()});
    for (; at != all.end() && at->first.first == table_id; ++at) found.push_back(at->second);
    return found;
}

std::set<std::uint32_t> Trans_Browser_Tables() {
    std::set<std::uint32_t> tables;
    const std::scoped_lock guard(registry().lock);
    for (const auto& [key, browser] : registry().browsers) tables.insert(key.first);
    return tables;
}

void Monitor_Trans_Start(std::int32_t depth) { registry().monitor.Switch_On(depth); }
void Monitor_Trans_Stop() { registry().monitor.Switch_Off(); }
void Monitor_Trans_Reset() { registry().monitor.Clear(); }
bool Monitor_Trans_Dump(std::int32_t id, std::string_view file_name) {
    return registry().monitor.Dump_Transactions(id, file_name);
}

} // namespace utility
