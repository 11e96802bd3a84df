// Calls stored procedures, and executes any other text for many rows of values.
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
// A text without markers is executed once for a record without columns, or for none (`NAN`). But a text with markers is not
// executed for a record without columns, because this is also the result of a select that has found nothing.
//
// A failure is reported. If the connection commits by itself, the changes of all rows are rolled back, but the outputs that are
// already in the record stay. The connection is repaired only if the allocation or the preparation fails. Throws an exception
// for a text that is no valid UTF-8 or contains U+0000, as `SqlText` does, before anything else is done.
bool ExecProc(std::string_view text, global::TUNIVAL& values, TDBCONNECTION& connection, const Caller& caller);

} // namespace nrstruct_sql
