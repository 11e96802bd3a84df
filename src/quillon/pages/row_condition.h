// A condition for a row of the page that the cursor stands on, made of the row's values.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "quillon/records/browser_state.h"
#include "quillon/tables/rows/key_condition.h"

namespace nrstruct_sql {

// Positions in the structure, from 1 on. The table's keys; none when the database lacks one of them.
std::vector<std::int32_t> Key_Columns(const utility::TTABLECOLUMNS& table);
// All that the database has, and that carry a value.
std::vector<std::int32_t> Value_Columns(const utility::TTABLECOLUMNS& table);

struct ColumnValue {
    std::int32_t column;
    global::TUNIVALELEM value;
    bool as_printed = false;     // on PostgreSQL: a text is compared with the column's printed form, which every type has
    std::string comparison = {}; // SQL that stands in the place of one with the value
};

// The noted or fetched value; unlike the page, it tells a NULL from an empty text. None when the page shows another value than
// the database has, which might be that of another row.
std::optional<ColumnValue> Stored_Value(const utility::TBROWSERSTATE& state, const utility::TTABLECOLUMNS& table,
                                        std::int32_t row, std::int32_t column, const TDBCONNECTION& connection);

TWHERE Row_Condition(const utility::TTABLECOLUMNS& table, std::span<const ColumnValue> values, const TDBCONNECTION& connection);

} // namespace nrstruct_sql
