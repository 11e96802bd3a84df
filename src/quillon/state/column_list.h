// The lists of column positions in the definition of a table: "1,3,4". An empty list may also be written "0".
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

namespace utility {

// What a position below 1 does: it makes the list invalid, or it is left out.
enum class BelowFirst : bool { refuse, drop };

// The positions in their order. An invalid list, which names a column that the structure does not have or holds what is no
// number, is reported in the log of the process and gives none. `what` is the list's name there: "keys", "optional indexes" or
// "not null indexes".
std::vector<std::int32_t> Parse_Column_List(std::string_view what, std::string_view table_name, std::size_t column_count,
                                            std::string_view list, BelowFirst below_first);

// Reports in the same log that a list has changed.
void Log_Columns_Updated(std::string_view what, std::string_view table_name);

} // namespace utility
