// The statement that deletes the rows of a table which are older than its time depth.
#pragma once

#include <cstdint>
#include <string_view>

#include "quillon/nrstruct_sql/catalogue.h"
#include "quillon/nrstruct_sql/connection.h"

namespace nrstruct_sql {

// Whether a column can contain a time: true for dates, timestamps and texts. Databases also compare other columns with a time,
// and would then find that every row is older.
bool Can_Hold_Time(const TCOLUMNDESCRIPT& column);

// Executes the text, and commits as `auto_commit` says. The text has one parameter marker. It gets the time of `depth` hours
// ago, in the form in which the connection stores times. If that local time occurred twice, because the clock was set back, an
// earlier time is used. `Can_Hold_Time` must be true for the column. If the depth reaches back before the calendar's first
// year, nothing is deleted. A failure is reported, the rows are still there, and a connection that proves broken is closed.
bool ExecPeriodicDelete(std::string_view text, TDBCONNECTION& connection, std::int32_t depth,
                        const TCOLUMNDESCRIPT& time_column, const Caller& caller);

} // namespace nrstruct_sql
