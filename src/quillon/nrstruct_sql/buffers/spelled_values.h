// Numbers and times as the texts by which databases spell them. Values travel in this form where a driver's own conversion
// would give another value without a word.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "quillon/nrstruct_sql/odbc.h"

namespace nrstruct_sql {

// The shortest text that gives the same number; a whole one has no exponent.
std::string spelled(double real);
// "2024-01-02 03:04:05.678", or without the fraction where it is 0: so SQLite spells its own times, and compares them as texts.
std::string spelled(const SQL_TIMESTAMP_STRUCT& timestamp);
// "2024-01-02" at midnight, else the same.
std::string spelled_as_date(const SQL_TIMESTAMP_STRUCT& timestamp);
// A duration as a time of day, which may be negative or have more hours: "03:04:05.678", "-30:00:00". A range error for a real
// that is no duration.
std::string spelled_as_time(double seconds);

// These take the whole text, without blanks around it, and raise a range error for one that is something else.

double real_in(std::string_view text);
// Seconds: a number, or "[N day[s] ][-]H:MM:SS[.F]".
double duration_in(std::string_view text);

struct SpelledTime {
    SQL_TIMESTAMP_STRUCT timestamp;
    std::optional<std::int32_t> zone; // seconds east of UTC
};
// "YYYY-MM-DD", "HH:MM[:SS[.F]]" or both, with a blank or "T" between them and perhaps "Z" or "+HH[:MM]" behind. A time
// alone is one of today, as in ODBC.
SpelledTime time_in(std::string_view text, const std::function<SQL_TIMESTAMP_STRUCT()>& today);

} // namespace nrstruct_sql
