// Which rows of a table an operation means, and how the values of such a condition get into a statement.
//
//     const TWHERE where = Where_Keys(table, record, connection); // "ID" = ? AND "NAME" = ?
//     Parameters parameters;
//     Statement statement; // goes before the values
//     if (Bind_Where_Keys({.operation_name = "ReadRecord", .text = "SELECT ... WHERE " + where.text, ...}, ...)) ...
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "quillon/nrstruct_sql/buffers/parameter_buffer.h"
#include "quillon/nrstruct_sql/buffers/value_records.h"
#include "quillon/nrstruct_sql/statement.h"
#include "quillon/state/definitions.h"

namespace nrstruct_sql {

struct TWHERE {
    std::string text;       // stands behind "WHERE"; empty: there is no condition
    TCONDITION keys;        // of a text that was made from keys
    global::TUNIVAL values; // of the client's own text: a record with the values of its markers, if it has any
    // It means one row as it is now: an update may give that other keys, and an update or delete that hits none, or several,
    // fails.
    bool is_one_row = false;
};

// Whether a condition can ask for the value: it is valid, of a kind that columns have, and no text of `Text_Length()` or more.
bool Is_Usable_Key_Value(const global::TUNIVAL& value);

// The rows with the same keys as the first row of a record. Keys that are not usable, or that the table lacks, take no part;
// when none does, there is no condition.
TWHERE Where_Keys(const utility::TTABLECOLUMNS& table, const global::TUNIVAL& record, const TDBCONNECTION& connection);

// The rows with this value in the table's only key. No condition when it has no key or several, or when the key takes no part.
TWHERE Where_Only_Key(const utility::TTABLECOLUMNS& table, const global::TUNIVAL& value, const TDBCONNECTION& connection);

// Whether a row of the record has a value for a key that takes no part in the condition, so that a write would also hit rows
// with other values there. A key that the table may lack, and does, counts for nothing.
bool Loses_A_Key(const utility::TTABLECOLUMNS& table, const TCONDITION& keys, const global::TUNIVAL& record, std::int32_t row);

// For a statement that runs once: `one` where its parameters mean the same without a preparation. Those of a client's
// condition do not, since only the server knows their types.
Executions Single_Execution(const utility::TTABLECOLUMNS& table, const TWHERE& where);

struct WhereBinding {
    std::string_view operation_name;
    const utility::TTABLECOLUMNS& table;
    const TWHERE& where;
    Position position;             // the first of fifteen codes
    SQLUSMALLINT first_number = 1; // of the condition's parameters
    Executions executions = Executions::any;
};

// Binds the values of the condition to a prepared statement. After a failure, which is reported, the statement is freed.
// Buffers that are bound already are used again.
bool PrepareAndBindWhere(const WhereBinding& binding, const Operation& operation, Statement& statement, Parameters& parameters);

// The same, after it has prepared the statement. With a `rowset_size` above 1 it will fetch as many rows at once; for
// `max_rows` see `Preparation`.
bool Bind_Where_Keys(const WhereBinding& binding, std::string_view text, std::int32_t rowset_size, const Operation& operation,
                     Statement& statement, Parameters& parameters, std::int32_t max_rows = 0);

} // namespace nrstruct_sql
