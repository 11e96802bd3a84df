// The open transactions of messages in which objects of this process take part.
//
// A transaction is a conversation of several messages between two processes. The process that begins it is its origin, and
// gives it a number. An object that receives the later messages is called a context: it is derived from CTS_TRANS, and is
// registered with the first message.
//
//     class CTRIGGER : public transstore::data::CTS_TRANS { ... };
//     const auto trigger = std::make_shared<CTRIGGER>();
//     trigger->handle = pgTransStoreData()->Register_Context(message.header, *trigger);
//     ...
//     Set_Trans(notice.header, Answer_Trans(trigger->handle)); // any number of them
//     ...
//     Set_Trans(last.header, Unregister_Context(trigger->handle, *trigger));
//
// A request with only one answer needs no context: see `Answer_At_Once`.
//
// The transaction also ends when the other side closes or aborts it, and when the connection is lost. The context is told only
// once, on the message-processing thread: either it gets the closing message, or `Trans_Ended` is called.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "client/dispatch/queue_writer.h"
#include "messages/core/message.h"
#include "messages/m/control.h"
#include "process/locks/locks.h"
#include "process/texts/transaction_kinds.h"

namespace transstore::data {

// The kind and the number of a transaction, as a message's header contains them.
struct TTRANSSTATE {
    std::uint8_t kind = 0;
    std::uint32_t number = 0;
    bool operator==(const TTRANSSTATE&) const = default;
};
inline void Set_Trans(mess32::THEADER& header, TTRANSSTATE state) {
    header.transKind = state.kind;
    header.transNr = state.number;
}

// The handle with which a participant refers to its transaction.
struct TTRANSHANDLE {
    bool Is_Set = false; // false: there is no transaction
    bool Is_Origin = false;
    bool With_Context = false;
    std::uint32_t Number = 0;
    bool operator==(const TTRANSHANDLE&) const = default;
};

class TTRANSSTOREDATA;

// A context. The store keeps it alive while it is registered.
class CTS_TRANS : public std::enable_shared_from_this<CTS_TRANS> {
public:
    virtual ~CTS_TRANS() = default;

    // Both functions are called on the message-processing thread, without a lock. After a closing message (`Is_Trans_Closing`),
    // no other one follows.
    virtual void Handle_Message(const m::CMESSAGE& message) = 0;
    virtual void Trans_Ended() = 0;

    // For the list of open transactions.
    virtual std::string Image() const;

private:
    friend class TTRANSSTOREDATA;
    friend TTRANSSTATE Unregister_Context(const TTRANSHANDLE& handle, CTS_TRANS& context);

    std::shared_ptr<TTRANSSTOREDATA> Store; // of the last registration
    bool Registered = false;                // guarded by the store's lock
};

// --- the kinds of messages. Except `Begins_Lasting`, these functions throw a RANGE_ERROR for an unknown kind.

bool Is_Trans(std::uint8_t kind);
bool Is_Trans_Closing(std::uint8_t kind);
// Whether a context can be registered with a message of this kind. False for an unknown kind.
constexpr bool Begins_Lasting(std::uint8_t kind) { return kind == BEGIN || kind == BEGIN_WITHOUT_CONTEXT; }
// Returns the `closing_class` of this kind. Throws a PROGRAM_ERROR for kind 0, which means no transaction.
std::uint8_t Closing_Class(std::uint8_t kind);

// --- the state for the header of a participant's next message. If the handle is not set, this is no transaction.

TTRANSSTATE Answer_Trans(const TTRANSHANDLE& handle); // for a message that keeps the transaction open
TTRANSSTATE Close_Trans(const TTRANSHANDLE& handle);  // for the last message, from a participant without a context

// Removes the context from its store. Any thread may call this; `Trans_Ended` is then called on the message-processing thread.
// Returns the state for the last message, which the caller must send. Throws a RANGE_ERROR if the context was never registered.
TTRANSSTATE Unregister_Context(const TTRANSHANDLE& handle, CTS_TRANS& context);

// Takes part, without a context, in a transaction that another process begins with this message. Writes a warning if further
// messages can follow. Throws a PROGRAM_ERROR if the message does not begin a transaction.
TTRANSHANDLE Accept_Without_Context(const mess32::THEADER& first_message);

// Returns the state for the only answer to a request. This answer ends the request's transaction. If the request has no
// transaction, the answer has none either.
TTRANSSTATE Answer_At_Once(const mess32::THEADER& request);

// Returns the message that aborts a transaction which a message of kind 1 or 3 has begun. `for_replicated` tells whether it is
// for the replicated side or for the origin. Throws a PROGRAM_ERROR for other kinds.
m::CTRANSABORT Make_Abort(std::uint8_t kind, std::uint32_t number, bool for_replicated);
// Returns the message with which a participant aborts its transaction. With `to_peer`, it is for the other side. Otherwise, it
// is for the participant itself, as if the other side had sent it.
m::CTRANSABORT Make_Abort_For_Handle(const TTRANSHANDLE& handle, bool to_peer);

// --- the store

// The contexts of one kernel connection. Any thread may use it.
class TTRANSSTOREDATA : public std::enable_shared_from_this<TTRANSSTOREDATA> {
public:
    // The store uses the writer to tell the message-processing thread that a context has ended.
    explicit TTRANSSTOREDATA(std::shared_ptr<mpq::TMPQUEUEWRITER> writer);

    // Registers a context for the transaction that another process begins with this message, of kind 1 or 2. Throws a
    // PROGRAM_ERROR for other kinds, and for a context that is already registered. If the number is in use, the new context
    // replaces the old one, which is not told. If the store is closed, the context ends immediately.
    TTRANSHANDLE Register_Context(const mess32::THEADER& first_message, CTS_TRANS& context);

    // These functions begin a transaction. The header of its first message must contain the returned state. The first number is
    // random, and each later one is greater by 1.
    struct Begun {
        TTRANSHANDLE handle;
        TTRANSSTATE first_message;
    };
    Begun Begin_Trans(CTS_TRANS& context);
    Begun Begin_One_Shot(CTS_TRANS& context); // only one message is sent
    Begun Begin_Without_Context();

    // Returns the context that must get this message of an open transaction (kinds 4 to 9). Null if there is none. A closing
    // message also removes the context from the store.
    std::shared_ptr<CTS_TRANS> Receiver(TTRANSSTATE message);

    // Ends all transactions, as `Unregister_Context` does. After that, no context can be registered.
    void Close_Store();

    struct TTRANSENTRY {
        std::uint32_t Number;
        std::string Traceback; // the calls that registered the context
        std::shared_ptr<CTS_TRANS> Context;
    };
    // Returns the transactions that this process has begun (`origin`), or those that other processes have begun, sorted by
    // number.
    std::vector<TTRANSENTRY> Entries(bool origin) const;

private:
    friend TTRANSSTATE Unregister_Context(const TTRANSHANDLE& handle, CTS_TRANS& context);
    using Set = std::map<std::uint32_t, TTRANSENTRY>;

    Begun begin(std::uint8_t kind, CTS_TRANS* context);
    std::uint32_t next_number();
    void insert(Set& set, std::uint32_t number, CTS_TRANS& context);
    void end(std::shared_ptr<CTS_TRANS> context) const;

    const std::shared_ptr<mpq::TMPQUEUEWRITER> writer_;
    mutable synchro::TCRITICALSECTION lock_{synchro::LockPlace::transaction_store}; // guards what follows
    std::uint32_t next_origin_number_;                                              // 31 bits
    bool closed_ = false;
    Set PKG_DSSETORIGIN;
    Set PKG_DSSETREPLICATED;
};

// The store of the present connection. Null until the first connect answer, and after the end of the connection.
std::shared_ptr<TTRANSSTOREDATA> pgTransStoreData();
void Set_pgTransStoreData(std::shared_ptr<TTRANSSTOREDATA> store);

// Tells the message-processing thread that a context has ended. This message never leaves the process.
struct CSPECMSG_UNREGISTERCONTEXT : m::CMESSAGE {
    std::shared_ptr<CTS_TRANS> context;
};

} // namespace transstore::data
