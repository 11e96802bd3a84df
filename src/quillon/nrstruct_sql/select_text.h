// Makes the SQL texts with which a browser reads a table.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "quillon/nrstruct_sql/catalogue.h"

namespace nrstruct_sql {

// `table` is a name as `Qualified_Table_Name` writes it. The condition and the order are the client's own; either may be empty.

// The SELECT of the columns that the table has, in the structure's order. `descriptions` are those of the structure's columns.
// If one list is longer than the other, the rest is ignored.
std::string Select_Text(const TDBCONNECTION& connection, std::string_view table,
                        std::span<const sqlrec32::TSTRUCTITEMDATA> structure, std::span<const TCOLUMNDESCRIPT> descriptions,
                        std::string_view condition, std::string_view order);

// The SELECT that counts these rows.
std::string Count_Text(const TDBCONNECTION& connection, std::string_view table, std::string_view condition);

} // namespace nrstruct_sql
