// The records in which requests pass values to the table operations and get values back.
#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "values/global/value.h"

namespace nrstruct_sql {

// The result of a page read, which a browser keeps until the next page command. After a successful read, `page` is a record
// with the rows of the page.
struct TPAGESTATE {
    std::int32_t total_rows = 0; // 0 also before the first read
    std::int32_t rows_before = 0;
    std::int32_t rows_on_page = 0;
    std::int32_t rows_after = 0;
    global::TUNIVAL page;
    bool is_read = false;
    bool has_failed = false;

    bool operator==(const TPAGESTATE&) const = default;
};

inline constexpr std::int32_t most_keys = 16;

using TKEYVALUES = std::array<global::TUNIVAL, most_keys>;

// Which rows an operation works on. In the key mode, these are the rows with these key values. Otherwise, a condition text of
// the requester selects them. Only the first `count` entries of the arrays are used.
struct TCONDITION {
    bool key_mode = false;
    std::int32_t count = 0;
    std::array<std::int32_t, most_keys> columns = {}; // of each key: its place in the structure, from 1 on
    TKEYVALUES values;
    std::array<bool, most_keys> is_used = {}; // whether a key takes part in the condition
};

// The result for one row in a write of several rows: the database's error number (0: none) and its error text.
struct TROWERROR {
    std::int32_t code = 0;
    std::string text;
};

} // namespace nrstruct_sql
