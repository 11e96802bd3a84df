// Makes the condition that finds a row of a page in the database again, from the values that the database has returned for it.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "quillon/pages/row_edit.h"
#include "quillon/tables/rows/key_condition.h"

namespace nrstruct_sql {

// The columns by which a row is found again: the keys or, in a table without keys, all columns that have a value.
std::vector<std::int32_t> Identifying_Columns(const utility::TTABLECOLUMNS& table);

// The condition compares the keys or, in a table without keys, all values. Returns none if one of these values is not known
// exactly, because the condition might then find another row. This is reported.
std::optional<TWHERE> Row_Condition(const utility::TBROWSERSTATE& state, const RowEdit& edit, const Operation& operation);

// The condition that will find the row after an update that leaves this note, without the row itself: it finds only others.
std::optional<TWHERE> Others_Condition(const utility::TBROWSERSTATE& state, const RowEdit& edit,
                                       const utility::RowNotes::Note& note, const Operation& operation);

// For a driver that `prints_values`: the SQL expression for all values of a row as one text. After an update, a row without
// keys is found again by this text, because triggers and column types may have changed the values that were written. Empty
// where this is not needed.
std::string Printed_Row(const utility::TTABLECOLUMNS& table, const TDBCONNECTION& connection);

} // namespace nrstruct_sql
