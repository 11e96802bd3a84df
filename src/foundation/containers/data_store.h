// The root of data-store records, and the key by which an answer finds the record that waits for it.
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

    // Counts how often the record has been handled for one message, while whoever dispatches the message asks for it.
    std::int32_t* Handled_Counter = nullptr;
};

// Both words zero: no data-store transaction.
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
