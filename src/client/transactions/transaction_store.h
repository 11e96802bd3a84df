// The open transactions in which objects of this process take part.
//
// A transaction is a conversation of several messages between two processes, known by the number that its origin gave it. An
// object that wants the later messages is a context: it derives from CTS_TRANS and registers with the first message.
//
//     class CTRIGGER : public transstore::data::CTS_TRANS { ... };
//     const auto trigger = std::make_shared<CTRIGGER>();
//     trigger->handle = pgTransStoreData()->Register_Context(message.header, *trigger);
//     ...
//     Set_Trans(notice.header, Answer_Trans(trigger->handle)); // any number of them
//     ...
//     Set_Trans(last.header, Unregister_Context(trigger->handle, *trigger));
//
// A request that is answered at once needs no context, see `Answer_At_Once`.
//
// The transaction also ends when the other side closes or aborts it and when the connection is lost. Whichever comes first, the
// context is told once, on the message-processing thread: by the closing message itself, else by `Trans_Ended`.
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

// Kind and number as they stand in a message's header.
struct TTRANSSTATE {
    std::uint8_t kind = 0;
    std::uint32_t number = 0;
    bool operator==(const TTRANSSTATE&) const = default;
};
inline void Set_Trans(mess32::THEADER& header, TTRANSSTATE state) {
    header.transKind = state.kind;
    header.transNr = state.number;
}

// How a participant knows its transaction.
struct TTRANSHANDLE {
    bool Is_Set = false; // else there is no transaction
    bool Is_Origin = false;
    bool With_Context = false;
    std::uint32_t Number = 0;
    bool operator==(const TTRANSHANDLE&) const = default;
};

class TTRANSSTOREDATA;

// A context. The store holds it while it is registered.
class CTS_TRANS : public std::enable_shared_from_this<CTS_TRANS> {
public:
    virtual ~CTS_TRANS() = default;

    // Both run on the message-processing thread, without a lock. A closing message (`Is_Trans_Closing`) is the last one.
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

// --- the kinds; a range error above the last one

bool Is_Trans(std::uint8_t kind);
bool Is_Trans_Closing(std::uint8_t kind);
// Whether a context can register with such a message; false for what is no kind.
constexpr bool Begins_Lasting(std::uint8_t kind) { return kind == BEGIN || kind == BEGIN_WITHOUT_CONTEXT; }
// As in the table of kinds; a PROGRAM_ERROR for no transaction.
std::uint8_t Closing_Class(std::uint8_t kind);

// --- what the messages of a participant carry; no transaction for a handle that is not set

TTRANSSTATE Answer_Trans(const TTRANSHANDLE& handle); // one that keeps the transaction open
TTRANSSTATE Close_Trans(const TTRANSHANDLE& handle);  // the last one, without a context

// Takes the context out of its store, from any thread; `Trans_Ended` follows on the message-processing thread. The result is
// for the last message, which the caller sends. A range error for a context that was never registered.
TTRANSSTATE Unregister_Context(const TTRANSHANDLE& handle, CTS_TRANS& context);

// Takes part in a transaction that another process begins with this message, without a context. A warning line when messages
// could follow; a PROGRAM_ERROR for a message that begins none.
TTRANSHANDLE Accept_Without_Context(const mess32::THEADER& first_message);

// What the one answer to a request carries, which ends the request's transaction. A request without one gets an answer without
// one.
TTRANSSTATE Answer_At_Once(const mess32::THEADER& request);

// Ends the transaction that a message of kind 1 or 3 has begun; for other kinds a PROGRAM_ERROR. The message goes to the origin
// or to the replicated side.
m::CTRANSABORT Make_Abort(std::uint8_t kind, std::uint32_t number, bool for_replicated);
// The same by a participant: to the other side, or in its name to this one.
m::CTRANSABORT Make_Abort_For_Handle(const TTRANSHANDLE& handle, bool to_peer);

// --- the store

// The contexts of one connection. Any thread may call it.
class TTRANSSTOREDATA : public std::enable_shared_from_this<TTRANSSTOREDATA> {
public:
    // Through the writer the ends of contexts reach the message-processing thread.
    explicit TTRANSSTOREDATA(std::shared_ptr<mpq::TMPQUEUEWRITER> writer);

    // For the transaction that another process begins with this message, of kind 1 or 2. PROGRAM_ERROR for other kinds and for
    // a context that is registered. A number that is in use gets the new context; the old one hears no more. On a closed store
    // the context ends at once.
    TTRANSHANDLE Register_Context(const mess32::THEADER& first_message, CTS_TRANS& context);

    // These begin a transaction; its first message carries the state. Numbers follow each other from a random one.
    struct Begun {
        TTRANSHANDLE handle;
        TTRANSSTATE first_message;
    };
    Begun Begin_Trans(CTS_TRANS& context);
    Begun Begin_One_Shot(CTS_TRANS& context); // only one message is sent
    Begun Begin_Without_Context();

    // The context for which a message of an open transaction is (kinds 4 to 9); null when there is none. A closing message
    // takes it out of the store.
    std::shared_ptr<CTS_TRANS> Receiver(TTRANSSTATE message);

    // Ends all transactions, as `Unregister_Context` does. From then on nothing is registered.
    void Close_Store();

    struct TTRANSENTRY {
        std::uint32_t Number;
        std::string Traceback; // the calls that registered the context
        std::shared_ptr<CTS_TRANS> Context;
    };
    // Those of one side, by ascending number.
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

// That of the present connection; null until the first connect answer and after the connection's end.
std::shared_ptr<TTRANSSTOREDATA> pgTransStoreData();
void Set_pgTransStoreData(std::shared_ptr<TTRANSSTOREDATA> store);

// Brings the end of a context to the message-processing thread. It exists only in the process.
struct CSPECMSG_UNREGISTERCONTEXT : m::CMESSAGE {
    std::shared_ptr<CTS_TRANS> context;
};

} // namespace transstore::data
