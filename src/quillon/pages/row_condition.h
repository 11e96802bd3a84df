// A condition that finds a row of the page in the database, made of the values that the database has given for it.
#pragma once

#include <optional>
#include <string>

#include "quillon/pages/row_edit.h"
#include "quillon/tables/rows/key_condition.h"

namespace nrstruct_sql {

// The row is the one with its keys or, in a table without keys, the one with all its values. None when one of them is not
// known exactly, which might be that of another row; that is reported.
std::optional<TWHERE> Row_Condition(const utility::TBROWSERSTATE& state, const RowEdit& edit, const Operation& operation);

// For a driver that `prints_values`: SQL for the text by which a row without keys is found again after its update, when
// triggers and types may have made other values of those that were written. Empty where it is not needed.
std::string Printed_Row(const utility::TTABLECOLUMNS& table, const TDBCONNECTION& connection);

} // namespace nrstruct_sql
