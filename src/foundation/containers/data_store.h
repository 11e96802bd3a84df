// The base class of the records that wait for an answer, and the key by which an answer finds its record.
#pragma once

#include <cstdint>

#include "base/errors.h"

namespace datastore {

using E_NULL_KEY = errors::Named<"DATASTORE.E_NULL_KEY">;
using E_FOREIGN_KEY = errors::Named<"DATASTORE.E_FOREIGN_KEY">;

class CDSBASE {
public:
    CDSBASE() = default;
    CDSBASE(const CDSBASE&) = delete;
    CDSBASE& operator=(const CDSBASE&) = delete;
    virtual ~CDSBASE() = default;

    // Null, except while a message is dispatched. Then it points to a counter of the dispatcher, which counts how often the
    // record has been handled for this message.
    std::int32_t* Handled_Counter = nullptr;
};

// If both words are zero, there is no data-store transaction.
struct TKEY {
    std::uint32_t word_1 = 0;
    std::uint32_t word_2 = 0;

    void fields(auto&& f) {
        f(word_1);
        f(word_2);
    }
    bool operator==(const TKEY&) const = default;
};

constexpr bool Key_Is_Set(TKEY key) { return key != TKEY{}; }

} // namespace datastore
