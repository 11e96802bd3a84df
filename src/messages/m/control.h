// Messages about other messages: the envelope and the end of a transaction.
#pragma once

#include <cstdint>
#include <string>

#include "foundation/containers/blob.h"
#include "messages/core/message.h"
#include "messages/records/shared_records.h"

namespace m {

// A message to or from another process, which the kernel passes on.
struct CPACKEDMESS : CMESSAGE {
    // The other process, by its id or its name.
    std::uint32_t destination_id = 0;
    krvu::sbutf8::BOUNDED_64 destination_name;
    std::int32_t word = 0;
    std::int32_t TID = 0;
    controlledblob::CBLOB packed; // the message with its class

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(destination_id, destination_name, word, TID, packed);
    }
    bool operator==(const CPACKEDMESS&) const = default;
};

// Aborts the transaction that its header names.
struct CTRANSABORT : CMESSAGE {
    bool operator==(const CTRANSABORT&) const = default;
};

struct CUNIVERSALMESSAGE : CMESSAGE {
    std::string first_text;
    std::string second_text;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(first_text, second_text);
    }
    bool operator==(const CUNIVERSALMESSAGE&) const = default;
};

} // namespace m
