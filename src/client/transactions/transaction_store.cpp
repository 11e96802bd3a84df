#include "client/transactions/transaction_store.h"

#include <mutex>
#include <utility>

#include "base/readable_name.h"
#include "client/connection/clock_seeded.h"
#include "client/dispatch/priority_queue.h"
#include "process/diagnostics/assertions.h"
#include "values/lines.h"

namespace transstore::data {

namespace {

constexpr std::uint32_t number_mask = 0x7FFFFFFF;

// The kinds of a participant's later messages.
constexpr std::uint8_t to_origin = 4, to_replicated = 5;
std::uint8_t end_kind(bool for_replicated, bool with_context) {
    constexpr int first_end = 6;
    return static_cast<std::uint8_t>(first_end + (for_replicated ? 2 : 0) + (with_context ? 1 : 0));
}

void require(bool condition, const char* failure) {
    if (!condition) throw errors::PROGRAM_ERROR(failure);
}

m::CTRANSABORT abort(std::uint8_t kind, std::uint32_t number) {
    m::CTRANSABORT message;
    Set_Trans(message.header, {kind, number});
    return message;
}

} // namespace

std::string CTS_TRANS::Image() const { return expanded_name(typeid(*this)); }

bool Is_Trans(std::uint8_t kind) { return static_cast<void>(Kind(kind)), kind != 0; }
bool Is_Trans_Closing(std::uint8_t kind) { return Kind(kind).closing_class != 0; }
std::uint8_t Closing_Class(std::uint8_t kind) {
    require(Is_Trans(kind), "no transaction has no closing class");
    return Kind(kind).closing_class;
}

TTRANSSTATE Answer_Trans(const TTRANSHANDLE& handle) {
    if (!handle.Is_Set) return {};
    return {handle.Is_Origin ? to_replicated : to_origin, handle.Number};
}

TTRANSSTATE Close_Trans(const TTRANSHANDLE& handle) {
    if (!handle.Is_Set) return {};
    return {end_kind(handle.Is_Origin, false), handle.Number};
}

TTRANSSTATE Unregister_Context(const TTRANSHANDLE& handle, CTS_TRANS& context) {
    if (!context.Store) throw errors::RANGE_ERROR("the context was never registered");
    TTRANSSTOREDATA& store = *context.Store;
    bool ends = false;
    {
        const synchro::Guard guard(store.lock_);
        ends = std::exchange(context.Registered, false);
        auto& set = handle.Is_Origin ? store.PKG_DSSETORIGIN : store.PKG_DSSETREPLICATED;
        const auto entry = set.find(handle.Number);
        // Another context may have replaced this one under the same number.
        if (ends && entry != set.end() && entry->second.Context.get() == &context) set.erase(entry);
    }
    if (ends) store.end(context.shared_from_this());
    return {end_kind(handle.Is_Origin, true), handle.Number};
}

TTRANSHANDLE Accept_Without_Context(const mess32::THEADER& first_message) {
    const std::uint8_t kind = first_message.transKind;
    require(Is_Trans(kind) && Kind(kind).receiver == Side::NONE, "the message begins no transaction");
    if (!Is_Trans_Closing(kind)) {
        cono::Put_Line("Non-closing trans accepted w/o context. " + assertutils::Traceback_Image(), cono::Line_Kind::W);
    }
    return {.Is_Set = true, .Is_Origin = false, .With_Context = false, .Number = first_message.transNr};
}

TTRANSSTATE Answer_At_Once(const mess32::THEADER& request) {
    if (!Is_Trans(request.transKind)) return {};
    return Close_Trans(Accept_Without_Context(request));
}

m::CTRANSABORT Make_Abort(std::uint8_t kind, std::uint32_t number, bool for_replicated) {
    static_cast<void>(Kind(kind));
    require(kind == BEGIN || kind == BEGIN_ONE_SHOT, "a transaction of this kind is not aborted");
    return abort(end_kind(for_replicated, kind == BEGIN), number);
}

m::CTRANSABORT Make_Abort_For_Handle(const TTRANSHANDLE& handle, bool to_peer) {
    return abort(end_kind(handle.Is_Origin == to_peer, handle.With_Context), handle.Number);
}

// --- the store

TTRANSSTOREDATA::TTRANSSTOREDATA(std::shared_ptr<mpq::TMPQUEUEWRITER> writer)
    : writer_(std::move(writer)), next_origin_number_(client::clock_seeded_number() & number_mask) {}

TTRANSHANDLE TTRANSSTOREDATA::Register_Context(const mess32::THEADER& first_message, CTS_TRANS& context) {
    static_cast<void>(Kind(first_message.transKind));
    require(Begins_Lasting(first_message.transKind), "the message begins no transaction that stays open");
    insert(PKG_DSSETREPLICATED, first_message.transNr, context);
    return {.Is_Set = true, .Is_Origin = false, .With_Context = true, .Number = first_message.transNr};
}

TTRANSSTOREDATA::Begun TTRANSSTOREDATA::Begin_Trans(CTS_TRANS& context) { return begin(BEGIN, &context); }
TTRANSSTOREDATA::Begun TTRANSSTOREDATA::Begin_One_Shot(CTS_TRANS& context) { return begin(BEGIN_ONE_SHOT, &context); }
TTRANSSTOREDATA::Begun TTRANSSTOREDATA::Begin_Without_Context() { return begin(BEGIN_WITHOUT_CONTEXT, nullptr); }

TTRANSSTOREDATA::Begun TTRANSSTOREDATA::begin(std::uint8_t kind, CTS_TRANS* context) {
    const std::uint32_t number = next_number();
    if (context) insert(PKG_DSSETORIGIN, number, *context);
    return {{.Is_Set = true, .Is_Origin = true, .With_Context = context != nullptr, .Number = number}, {kind, number}};
}

std::uint32_t TTRANSSTOREDATA::next_number() {
    const synchro::Guard guard(lock_);
    return std::exchange(next_origin_number_, (next_origin_number_ + 1) & number_mask);
}

void TTRANSSTOREDATA::insert(Set& set, std::uint32_t number, CTS_TRANS& context) {
    TTRANSENTRY entry{number, assertutils::Traceback_Image(), context.shared_from_this()};
    {
        const synchro::Guard guard(lock_);
        require(!context.Registered, "the context is registered already");
        context.Store = shared_from_this();
        context.Registered = !closed_;
        if (!closed_) return std::swap(set[number], entry); // the replaced entry is destroyed after the lock has been released
    }
    end(std::move(entry.Context));
}

std::shared_ptr<CTS_TRANS> TTRANSSTOREDATA::Receiver(TTRANSSTATE message) {
    const TTRANSKIND& kind = Kind(message.kind);
    if (kind.receiver == Side::NONE) return nullptr;
    const synchro::Guard guard(lock_);
    Set& set = kind.receiver == Side::ORIGIN ? PKG_DSSETORIGIN : PKG_DSSETREPLICATED;
    const auto entry = set.find(message.number);
    if (entry == set.end()) return nullptr;
    std::shared_ptr<CTS_TRANS> context = entry->second.Context;
    if (kind.closing_class != 0) {
        context->Registered = false;
        set.erase(entry);
    }
    return context;
}

void TTRANSSTOREDATA::Close_Store() {
    Set origin, replicated;
    {
        const synchro::Guard guard(lock_);
        closed_ = true;
        origin.swap(PKG_DSSETORIGIN);
        replicated.swap(PKG_DSSETREPLICATED);
        for (const Set* set : {&origin, &replicated}) {
            for (const auto& [number, entry] : *set) entry.Context->Registered = false;
        }
    }
    for (const Set* set : {&origin, &replicated}) {
        for (const auto& [number, entry] : *set) end(entry.Context);
    }
}

void TTRANSSTOREDATA::end(std::shared_ptr<CTS_TRANS> context) const {
    auto message = std::make_unique<CSPECMSG_UNREGISTERCONTEXT>();
    message->context = std::move(context);
    writer_->Put(std::move(message), queueprio_mpsc::highest_level);
}

std::vector<TTRANSSTOREDATA::TTRANSENTRY> TTRANSSTOREDATA::Entries(bool origin) const {
    const synchro::Guard guard(lock_);
    std::vector<TTRANSENTRY> entries;
    for (const auto& [number, entry] : origin ? PKG_DSSETORIGIN : PKG_DSSETREPLICATED) entries.push_back(entry);
    return entries;
}

// --- the store of the present connection

namespace {

struct Current {
    std::mutex mutex;
    std::shared_ptr<TTRANSSTOREDATA> store;
};
Current& current() {
    static Current& instance = *new Current;
    return instance;
}

} // namespace

std::shared_ptr<TTRANSSTOREDATA> pgTransStoreData() {
    const std::scoped_lock guard(current().mutex);
    return current().store;
}

void Set_pgTransStoreData(std::shared_ptr<TTRANSSTOREDATA> store) {
    const std::scoped_lock guard(current().mutex);
    current().store.swap(store); // the old store is destroyed after the lock has been released
}

} // namespace transstore::data
