// Which BLOB a request means: one column of the row that a condition selects.
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

#include "quillon/tables/rows/key_condition.h"

namespace nrstruct_sql {

struct TBLOBPLACE {
    const utility::TTABLECOLUMNS& table;
    std::string_view column; // as the client has named it; no structure has it
    const TWHERE& where;
};

// A BLOB of up to this size is bound directly. As many bytes are also requested before the length of a BLOB is known.
inline constexpr std::size_t small_blob = 32'000;

// The column's name as an SQL text contains it. None, after a report, for a name that would be more than a name there.
std::optional<std::string> Blob_Column_Text(const TBLOBPLACE& place, std::string_view operation_name,
                                            const Operation& operation);

} // namespace nrstruct_sql
