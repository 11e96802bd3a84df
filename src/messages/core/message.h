// The base class of all messages, and the message header.
//
// A message class is a plain struct that lists its fields once, in the order of the stream, beginning with its parent's fields:
//
//     struct CTRANSSTATUS : CMESSAGE {
//         mess32::TTRANSSTATUSDATA status;
//         void fields(auto&& f) { CMESSAGE::fields(f); f(status); }
//         bool operator==(const CTRANSSTATUS&) const = default;
//     };
//
// The data before the header (counts, see list.h, and values that select the fields) is listed in a second function, `leading`,
// in the same way. If the class does not allow a value there, `leading` throws a range error before anything else is read. A
// class has leading fields of its own or of its parent, never both.
//
// If the class of a message is known only at run time, class_registry.h reads, writes, copies and compares the message.
#pragma once

#include <cstdint>
#include <string>

#include "foundation/containers/data_store.h"
#include "foundation/containers/queue_item.h"
#include "foundation/text/unbounded_text.h" // for fields of the type std::string

namespace mess32 {

using TDSTRANSID = datastore::TKEY;

// An answer that is built from a request takes over the whole header, including the fields that this program does not use.
struct THEADER {
    static constexpr std::uint32_t default_priority = 10;

    std::uint32_t clientId = 0;
    std::int32_t headerInt2 = 0;
    TDSTRANSID dsTransId;
    std::uint8_t transKind = 0; // 0 none, 1 to 9 the kinds of the transaction store
    std::uint32_t transNr = 0;
    std::uint8_t headerByte7 = 0;
    std::uint32_t priority = default_priority; // 0 lowest, 15 highest
    bool headerFlag9 = false;

    void fields(auto&& f) {
        f(clientId);
        f(headerInt2);
        f(dsTransId);
        f(transKind);
        f(transNr);
        f(headerByte7);
        f(priority);
        f(headerFlag9);
    }
    bool operator==(const THEADER&) const = default;
};

} // namespace mess32

namespace m {

struct CMESSAGE : queue::CQUEUEITEM {
    mess32::THEADER header;

    // Returns the text that traces show: the class's external name, the transaction, the priority and the client's id. If a
    // class adds a text of its own, this text comes after its parent's.
    virtual std::string Image() const;

    void fields(auto&& f) { f(header); }
    bool operator==(const CMESSAGE&) const = default;
};

} // namespace m
