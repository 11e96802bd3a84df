// Makes the condition that selects the rows for an operation on a table, and binds its values to a statement.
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
    // The condition means exactly one row, as it is now. An update may change its keys. An update or delete that finds no row,
    // or several rows, fails.
    bool is_one_row = false;
};

// Whether a condition can contain the value. It must be valid and of a kind that columns have, and a text must be shorter than
// `Text_Length()`.
bool Is_Usable_Key_Value(const global::TUNIVAL& value);

// Selects the rows with the same keys as the first row of a record. Keys that are not usable, or that the table does not have,
// are left out. If none remains, there is no condition.
TWHERE Where_Keys(const utility::TTABLECOLUMNS& table, const global::TUNIVAL& record, const TDBCONNECTION& connection);

// Selects the rows with this value in the table's only key. There is no condition if the table has no key or several, or if the
// key cannot be used.
TWHERE Where_Only_Key(const utility::TTABLECOLUMNS& table, const global::TUNIVAL& value, const TDBCONNECTION& connection);

// Whether the condition leaves out a key for which the row of the record has a value. A write would then also change rows with
// other values in that key. A key that is optional, and that the table does not have, is ignored.
bool Loses_A_Key(const utility::TTABLECOLUMNS& table, const TCONDITION& keys, const global::TUNIVAL& record, std::int32_t row);

// Whether a statement that runs once needs no preparation: `one` if its parameters mean the same without it. In a client's own
// condition they do not, because only the server knows their types.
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

// Prepares the statement, and then does the same. With a `rowset_size` above 1 the statement will fetch that many rows at once.
// For `max_rows` see `Preparation`.
bool Bind_Where_Keys(const WhereBinding& binding, std::string_view text, std::int32_t rowset_size, const Operation& operation,
                     Statement& statement, Parameters& parameters, std::int32_t max_rows = 0);

} // namespace nrstruct_sql
