#include "quillon/worker/dbctx.h"

#include <cstdint>
#include <map>
#include <mutex>
#include <string>
#include <string_view>
#include <utility>

#include "base/checked.h"
#include "client/dispatch/process_message.h"
#include "client/transactions/transaction_store.h"
#include "console/hub/hub.h"
#include "messages/core/class_registry.h"
#include "platform/lock_order.h"
#include "process/diagnostics/debug_categories.h"
#include "process/settings/property_sets.h"

namespace dbctx {

namespace {

using cono::Line_Kind;
using m::db::TOWNER;
using utility::TCLIENTCONTEXT;

struct Node {
    std::uint32_t transaction = 0; // the node ends with this transaction
    propdata2::TPROPDATA parameters = {};
    std::shared_ptr<const TCLIENTCONTEXT> published = {}; // the same parameters, in the form for the workers
};

struct Registry {
    platform::OrderedMutex lock{platform::LockPlace::client_contexts};
    std::map<TOWNER, Node> nodes;
};

Registry& registry() {
    static Registry& only = *new Registry;
    return only;
}

void trace(const std::string& text) {
    if (debuginfo::Is_On(utility::context_categories.details)) cono::Put_Line("DBCTX: " + text, Line_Kind::I);
}

void error(const std::string& text) { cono::Put_Line("DBCTX: " + text, Line_Kind::E); }

class CDBCTXCONTEXT final : public transstore::data::CTS_TRANS {
public:
    CDBCTXCONTEXT(const TOWNER& owner, std::uint32_t transaction) : owner_(owner), transaction_(transaction) {}

    void Handle_Message(const m::CMESSAGE& message) override {
        if (transstore::data::Is_Trans_Closing(message.header.transKind)) return Trans_Ended();
        error("Unexpected message " + std::string(messages::External_Name(message)) +
              " for idOwner =" + utility::tag_of(owner_));
    }

    // If a transaction has several contexts, the store only reports the end of the last one. So this function removes all of
    // them.
    void Trans_Ended() override {
        const std::scoped_lock guard(registry().lock);
        std::erase_if(registry().nodes, [&](const auto& entry) {
            const auto& [owner, node] = entry;
            if (node.transaction != transaction_) return false;
            trace("CTX disposed for hDBCTX = " + utility::tag_of(owner));
            return true;
        });
    }

private:
    const TOWNER owner_;
    const std::uint32_t transaction_;
};

void apply_entry(propdata2::TPROPDATA& parameters, std::string_view entry, const TOWNER& owner) {
    const auto report = [&](const std::string& what) {
        trace(what + " parameter \"" + std::string(entry) + "\" of idOwner =" + utility::tag_of(owner));
    };
    if (const std::size_t equals = entry.find('='); equals != std::string_view::npos) {
        propdata2::Set_String(parameters, entry.substr(0, equals), entry.substr(equals + 1));
        report("INSERT");
    } else if (propdata2::Contains(parameters, entry)) {
        propdata2::Remove(parameters, entry);
        report("DELETE");
    }
}

// Applies a declaration to a copy of the node. So if one entry fails, the context does not change.
Node declared(Node node, const m::db::CDBCTX_SETPARAMS& declaration) {
    for (const std::string& entry : declaration.params) apply_entry(node.parameters, entry, declaration.idOwner);
    TCLIENTCONTEXT context{.version = node.published ? checked::add(node.published->version, 1) : 1, .parameters = {}};
    for (const auto& [name, property] : node.parameters) context.parameters.emplace(name, property.value);
    node.published = std::make_shared<const TCLIENTCONTEXT>(std::move(context));
    return node;
}

// Creates or changes a context. Returns the reason if this is not possible; otherwise an empty text.
std::string_view declare(const m::db::CDBCTX_SETPARAMS& declaration) {
    const TOWNER& owner = declaration.idOwner;
    const mess32::THEADER& header = declaration.header;
    const auto store = transstore::data::pgTransStoreData();
    const std::scoped_lock guard(registry().lock);
    if (const auto known = registry().nodes.find(owner); known != registry().nodes.end()) {
        if (header.transKind != 0) return "its context has a transaction already";
        known->second = declared(known->second, declaration);
        return {};
    }
    if (!store || !transstore::data::Begins_Lasting(header.transKind)) return "the first one must begin a lasting transaction";
    trace("CTX created for idOwner =" + utility::tag_of(owner));
    Node node = declared({.transaction = header.transNr}, declaration);
    store->Register_Context(header, *std::make_shared<CDBCTXCONTEXT>(owner, header.transNr));
    registry().nodes.emplace(owner, std::move(node));
    return {};
}

} // namespace

void Handle_Set_Params(const unicom::TCOMCHANNELHANDLE& channel, const m::db::CDBCTX_SETPARAMS& declaration) {
    if (!declaration.callChain.empty()) trace("Call Chain of DB_SET_PROCESS_PARAMS - " + declaration.callChain);
    const std::string_view reason = declare(declaration);
    if (reason.empty()) return;
    error("Declaration of idOwner =" + utility::tag_of(declaration.idOwner) + " refused: " + std::string(reason));
    client::Abort_Begun_Trans(channel, declaration.header);
}

std::shared_ptr<const TCLIENTCONTEXT> Find_Context(const TOWNER& owner) {
    if (owner == TOWNER{}) return nullptr;
    const std::scoped_lock guard(registry().lock);
    const auto found = registry().nodes.find(owner);
    return found == registry().nodes.end() ? nullptr : found->second.published;
}

utility::SentContext Context_Now(const TOWNER& owner) { return {owner, Find_Context(owner)}; }

} // namespace dbctx
