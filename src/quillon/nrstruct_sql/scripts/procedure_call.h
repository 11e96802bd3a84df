// Stored procedures, and any other text that is executed for many rows of values.
#pragma once

#include <string_view>

#include "quillon/nrstruct_sql/connection.h"
#include "values/global/value.h"

namespace nrstruct_sql {

// Executes a text once for each row of a record, whose columns are the values of its markers: "call p(in ?, out ?)"; the words
// are explained in parameter_directions.h. Every output that an execution has changed goes into its place in the record, with
// the time of the execution. A cell of a kind that no column has goes in as NULL or 0, and comes back as a cell without `VALID`
// of its parameter's kind.
//
// A failure is reported. It takes back what all rows have changed, where the connection commits by itself, but not what the
// record has received. Only the allocation and the preparation are repaired. A text that is no UTF-8 or has U+0000 raises a
// failure, as `SqlText` does, before anything else is done.
bool ExecProc(std::string_view text, global::TUNIVAL& values, TDBCONNECTION& connection, const Caller& caller);

} // namespace nrstruct_sql
