// Converts numbers and times to and from the texts that databases use for them. A value is sent or fetched as such a text if
// the driver's own conversion would change it without an error.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "quillon/nrstruct_sql/odbc.h"

namespace nrstruct_sql {

// The shortest text that is read as the same number. A whole number has no exponent.
std::string spelled(double real);
// For example "2024-01-02 03:04:05.678". A fraction of 0 is left out. SQLite writes its own times like this, and compares them
// as texts.
std::string spelled(const SQL_TIMESTAMP_STRUCT& timestamp);
// Only the date, such as "2024-01-02", if the time is midnight. Otherwise the same as `spelled`.
std::string spelled_as_date(const SQL_TIMESTAMP_STRUCT& timestamp);
// A duration as a time of day, which may be negative or have more hours: "03:04:05.678", "-30:00:00". A range error for a real
// that is no duration.
std::string spelled_as_time(double seconds);

// Whether the text is U+0000 or U+0001, as which MariaDB's driver returns a bit.
bool is_fetched_bit(std::string_view text);

// These functions read a whole text, without blanks around it. They throw a range error if it is something else.

double real_in(std::string_view text);
// Seconds: a number, or "[N day[s] ][-]H:MM:SS[.F]".
double duration_in(std::string_view text);

struct SpelledTime {
    SQL_TIMESTAMP_STRUCT timestamp;
    std::optional<std::int32_t> zone; // seconds east of UTC
};
// Reads "YYYY-MM-DD", "HH:MM[:SS[.F]]" or both, with a blank or "T" between them. "Z" or "+HH[:MM]" may follow. A time without
// a date is one of today, as in ODBC.
SpelledTime time_in(std::string_view text, const std::function<SQL_TIMESTAMP_STRUCT()>& today);

} // namespace nrstruct_sql
