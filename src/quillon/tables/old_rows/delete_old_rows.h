// The statement that deletes the rows of a table which are older than its time depth.
#pragma once

#include <cstdint>
#include <string_view>

#include "quillon/nrstruct_sql/catalogue.h"
#include "quillon/nrstruct_sql/connection.h"

namespace nrstruct_sql {

// True for dates, timestamps and texts. Databases compare other columns with a time all the same, and find every row older.
bool Can_Hold_Time(const TCOLUMNDESCRIPT& column);

// Executes the text, whose one marker gets the time of `depth` hours ago as the connection stores times, and commits as
// `auto_commit` says. Where that time stands for two moments, an earlier one takes its place. The column is one that
// `Can_Hold_Time`. A depth that reaches back before the calendar's first year deletes nothing. After a failure, which is
// reported, the rows are still there, and a connection that proves broken is closed.
bool ExecPeriodicDelete(std::string_view text, TDBCONNECTION& connection, std::int32_t depth,
                        const TCOLUMNDESCRIPT& time_column, const Caller& caller);

} // namespace nrstruct_sql
