// Notifications about the tables of databases, for clients that have registered for them.
#pragma once

#include <cstdint>
#include <string>

#include "base/enumeration.h"
#include "messages/core/message.h"

namespace m::registertabtrigger {

// Registers a client: from now on, it gets a notification of every operation on the table.
struct CREGISTERTABTRIGGER : CMESSAGE {
    std::uint32_t tableId = 0;
    std::string text;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(tableId, text);
    }
    bool operator==(const CREGISTERTABTRIGGER&) const = default;
};

// TAB_TRIGGER_INSTALLED answers the registration. QUILLON_PASSIVE says that this process is no longer active.
ENUMERATION(TTABOPERATION, std::uint8_t, TAB_TRIGGER_INSTALLED, TAB_DB_REFRESH_TABLE, TAB_CHANGED, TAB_DELETED, QUILLON_PASSIVE)

struct CTABOPERATION : CMESSAGE {
    TTABOPERATION operation = TTABOPERATION::TAB_TRIGGER_INSTALLED;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(operation);
    }
    bool operator==(const CTABOPERATION&) const = default;
};

} // namespace m::registertabtrigger
