// Reads the lists of column positions in the definition of a table, such as "1,3,4". An empty list may also be written "0".
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

namespace utility {

// What a position below 1 does: it makes the list invalid, or it is left out.
enum class BelowFirst : bool { refuse, drop };

// Returns the positions in the order of the list. A list is invalid if it names a column that the structure does not have, or
// contains something that is no number. Then the log of the process gets a report, and the result is empty. `what` is the
// list's name in the report: "keys", "optional indexes" or "not null indexes".
std::vector<std::int32_t> Parse_Column_List(std::string_view what, std::string_view table_name, std::size_t column_count,
                                            std::string_view list, BelowFirst below_first);

// Reports in the log of the process that a list has changed.
void Log_Columns_Updated(std::string_view what, std::string_view table_name);

} // namespace utility
