// Writes values as SQL literals.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "values/global/value.h"

namespace nrstruct_sql {

// For the data trace, which people read: appends the value and ";" to a line, while the trace is on. Absolute times are in UTC
// or in local time, as `utc` says.
void Value_To_Sql_Literal(std::string& line, const global::TUNIVAL& value, bool utc);
void Value_To_Sql_Literal(std::string& line, const global::TUNIVALELEM& value, bool utc);

// For a database. Texts may have up to 198 characters. Absolute times are written as ODBC does, in local time, or in UTC plus
// `offset` hours. Returns none for a value that is not valid, or that SQL cannot express.
std::optional<std::string> Value_To_Odbc_Literal(const global::TUNIVAL& value, bool utc, std::int32_t offset);

} // namespace nrstruct_sql
