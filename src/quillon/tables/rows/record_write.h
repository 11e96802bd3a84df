// Writing the rows of a table.
//
// If the connection commits by itself (`auto_commit`), each operation commits at its end, and rolls back if it fails. Failures
// are reported. The thread's last SQL error is the error text for the requester.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>

#include "quillon/tables/rows/key_condition.h"

namespace nrstruct_sql {

// An SQL expression that the database evaluates for the row that an update has changed.
struct TRETURNEDTEXT {
    std::string expression; // SQL for a text
    std::string text = {};  // its value in the row as it has been stored
};

struct TWRITTENROWS {
    const utility::TTABLECOLUMNS& table;
    const global::TUNIVAL& rows;       // a record with the columns of the structure
    std::int32_t column = 0;           // the only one that an update sets; 0: all
    TRETURNEDTEXT* returned = nullptr; // filled by an update, where the database has RETURNING
};

// The rows that could not be inserted, by their numbers.
using TROWERRORS = std::map<std::int32_t, TROWERROR>;

enum class Inserted : std::uint8_t { all, some, failed };

// Inserts the rows, with the columns that the table has. With `errors`, a row that the database refuses is noted there, and the
// other rows are still inserted. If there are such rows, the result is `some`, and nothing is committed: the caller must then
// call `UpdateRecord`, which commits.
Inserted InsertRecord(const TWRITTENROWS& written, TDBCONNECTION& connection, const Caller& caller,
                      TROWERRORS* errors = nullptr);

// Sets the columns of the rows that the condition selects. With keys, each row of the record changes the row with the same
// keys, which must exist; the keys themselves are not set. With `errors`, only the rows that are noted there are written, their
// keys included. If one of their keys has no value, no more than one row may have the same other keys. Without keys, the record
// may have only one row.
bool UpdateRecord(const TWRITTENROWS& written, const TWHERE& where, TDBCONNECTION& connection, const Caller& caller,
                  const TROWERRORS* errors = nullptr);

// The number of rows that an update has found. `affected` is the number that the driver has reported, or -1. Some databases do
// not count a row that had the new values already (`DriverFacts::counts_changed_rows_only`); if it exists, the result is 1.
// `counted` is the result of `Count_Before_Update`, which must be called before the update: the number of rows that it is going
// to find, or -1 if they can be counted behind it. Both functions return none after a failure, which is reported.
std::optional<std::int64_t> Rows_Found(const utility::TTABLECOLUMNS& table, const TWHERE& where, std::int64_t counted,
                                       std::int64_t affected, const Operation& operation);
std::optional<std::int64_t> Count_Before_Update(const utility::TTABLECOLUMNS& table, const TWHERE& where,
                                                const Operation& operation);

bool DeleteRecord(const utility::TTABLECOLUMNS& table, const TWHERE& where, TDBCONNECTION& connection, const Caller& caller);

} // namespace nrstruct_sql
