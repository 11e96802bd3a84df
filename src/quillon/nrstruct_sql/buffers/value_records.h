// The records in which requests hand values to the table operations and get them back.
#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "values/global/value.h"

namespace nrstruct_sql {

// What a page read has delivered, and what a browser keeps of it until the next page command. The value is a record with the
// rows of the page once a read has succeeded.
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

// The rows that an operation means: those with these key values or, without the key mode, those that a condition text of the
// requester selects. Only the first `count` entries mean something.
struct TCONDITION {
    bool key_mode = false;
    std::int32_t count = 0;
    std::array<std::int32_t, most_keys> columns = {}; // of each key: its place in the structure, from 1 on
    TKEYVALUES values;
    std::array<bool, most_keys> is_used = {}; // whether a key takes part in the condition
};

// What became of one row of a write over several rows: the database's error number, 0 for none, and its text.
struct TROWERROR {
    std::int32_t code = 0;
    std::string text;
};

} // namespace nrstruct_sql
