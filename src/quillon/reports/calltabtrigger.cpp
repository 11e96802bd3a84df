#include "quillon/reports/calltabtrigger.h"

#include <cstddef>
#include <map>
#include <memory>
#include <mutex>
#include <ranges>
#include <string>
#include <vector>

#include "client/connection/send.h"
#include "client/dispatch/process_message.h"
#include "client/transactions/transaction_store.h"
#include "console/hub/hub.h"
#include "foundation/text/numbers/image.h"
#include "platform/lock_order.h"

namespace calltabtrigger {

namespace {

using cono::Line_Kind;

void put(const std::string& text, Line_Kind kind = Line_Kind::D) { cono::Put_Line("CallTabTrigger: " + text, kind); }

std::string table_text(std::uint32_t id) { return "table HOBJ =" + number::image(id); }

struct CCALLTABTRIGGERCONTEXT final : transstore::data::CTS_TRANS {
    CCALLTABTRIGGERCONTEXT(const mess32::THEADER& registration, std::uint32_t table) : header(registration), table_id(table) {}

    void Handle_Message(const m::CMESSAGE& message) override {
        if (transstore::data::Is_Trans_Closing(message.header.transKind)) Trans_Ended();
    }
    void Trans_Ended() override;

    void notify(TTABOPERATION operation) const {
        constexpr std::uint32_t receiver = 1; // the client that has registered the trigger
        m::registertabtrigger::CTABOPERATION notice;
        notice.header = header;
        Set_Trans(notice.header, Answer_Trans(transaction));
        notice.operation = operation;
        client::Send_Addressed(notice, {.id = receiver});
    }

    const mess32::THEADER header;
    const std::uint32_t table_id;
    transstore::data::TTRANSHANDLE transaction;
};

using Contexts = std::vector<std::shared_ptr<CCALLTABTRIGGERCONTEXT>>;

struct Registry {
    platform::OrderedMutex lock{platform::LockPlace::trigger};
    std::map<std::uint32_t, Contexts> tables; // only the tables with a trigger
};

Registry& registry() {
    static Registry& only = *new Registry;
    return only;
}

void Notify_Contexts(const Contexts& contexts, TTABOPERATION operation) {
    for (const auto& context : contexts) context->notify(operation);
}

// If a transaction has several triggers, the store only reports the end of the last one. So this function removes all of them.
void Remove_Context(const CCALLTABTRIGGERCONTEXT& ended) {
    const std::scoped_lock guard(registry().lock);
    auto& tables = registry().tables;
    if (!tables.contains(ended.table_id)) put("Cannot FndElm (" + table_text(ended.table_id) + ")!", Line_Kind::E);
    for (auto table = tables.begin(); table != tables.end();) {
        auto& [id, contexts] = *table;
        const std::size_t removed =
            std::erase_if(contexts, [&](const auto& context) { return context->transaction == ended.transaction; });
        for (std::size_t left = contexts.size() + removed; left-- > contexts.size();) {
            put("Destroy one CONTEXT for " + table_text(id) + " -" + number::image(left) + " remaining.");
        }
        if (removed == 0 && id == ended.table_id) {
            put("Cannot FndElm (" + table_text(id) + " with context ADDRESS)!", Line_Kind::E);
        }
        table = contexts.empty() ? tables.erase(table) : std::next(table);
    }
}

// The caller keeps the context alive during this call.
void CCALLTABTRIGGERCONTEXT::Trans_Ended() { Remove_Context(*this); }

} // namespace

void Register_Tab_Trigger(const unicom::TCOMCHANNELHANDLE& channel, const m::registertabtrigger::CREGISTERTABTRIGGER& message) {
    const auto store = transstore::data::pgTransStoreData();
    if (!store || !transstore::data::Begins_Lasting(message.header.transKind)) {
        put("Registration for " + table_text(message.tableId) + " refused: it begins no lasting transaction.", Line_Kind::E);
        return client::Abort_Begun_Trans(channel, message.header);
    }
    const auto context = std::make_shared<CCALLTABTRIGGERCONTEXT>(message.header, message.tableId);
    const std::scoped_lock guard(registry().lock);
    context->transaction = store->Register_Context(message.header, *context);
    Contexts& contexts = registry().tables[message.tableId];
    contexts.push_back(context);
    put("Create one CONTEXT for " + table_text(message.tableId) + " -" + number::image(contexts.size()) + " total.");
    context->notify(TTABOPERATION::TAB_TRIGGER_INSTALLED);
}

void Execute_Operation(std::uint32_t table_id, TTABOPERATION operation) {
    const std::scoped_lock guard(registry().lock);
    const auto table = registry().tables.find(table_id);
    if (table == registry().tables.end()) return;
    Notify_Contexts(table->second, operation);
    put(std::string(enumeration::image(operation)) + " executed for " + table_text(table_id) + " (" +
        number::image(table->second.size()) + " trigger(s) detected).");
}

std::set<std::uint32_t> Tables_With_Trigger() {
    const std::scoped_lock guard(registry().lock);
    const auto ids = std::views::keys(registry().tables);
    return {ids.begin(), ids.end()};
}

void Set_Passive_All() {
    const std::scoped_lock guard(registry().lock);
    for (const auto& [id, contexts] : registry().tables) Notify_Contexts(contexts, TTABOPERATION::QUILLON_PASSIVE);
    put("QUILLON_PASSIVE executed for all" + number::image(registry().tables.size()) + " tables.");
}

} // namespace calltabtrigger
