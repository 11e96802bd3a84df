// The root of all messages, and its header.
//
// A message class is a plain struct that names its fields once, in stream order, its parent's first:
//
//     struct CTRANSSTATUS : CMESSAGE {
//         mess32::TTRANSSTATUSDATA status;
//         void fields(auto&& f) { CMESSAGE::fields(f); f(status); }
//         bool operator==(const CTRANSSTATUS&) const = default;
//     };
//
// What stands before the header (counts, see list.h, and values that pick the fields) is a second list, `leading`, in the same
// form. A value there that the class does not allow raises a range error in the list, before anything else is read. A class has
// leading fields of its own or of its parent, never both.
//
// Reading, writing, copies and comparison of a message whose class is known only at run time: class_registry.h.
#pragma once

#include <cstdint>
#include <string>

#include "foundation/containers/data_store.h"
#include "foundation/containers/queue_item.h"

namespace mess32 {

using TDSTRANSID = datastore::TKEY;

// An answer built from a request takes the whole header over, the fields that nobody here reads included.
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

    // The one line that traces show: the class's external name, the transaction, the priority and the client's id. A class that
    // adds to it puts its own text behind its parent's.
    virtual std::string Image() const;

    void fields(auto&& f) { f(header); }
    bool operator==(const CMESSAGE&) const = default;
};

} // namespace m
