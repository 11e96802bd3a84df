// Writing the rows of a table.
//
// Each operation commits at its end where the connection does that by itself, and takes back what it has done when it fails.
// Failures are reported; the thread's last SQL error says what the requester gets to read.
#pragma once

#include <cstdint>
#include <map>
#include <string>

#include "quillon/tables/rows/key_condition.h"

namespace nrstruct_sql {

// What an update of one row lets the database tell about it.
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

// Writes the values of the columns that the table has. With `errors`, a row that the database refuses is noted there, and the
// others are inserted all the same. When there are such rows, the result is `some`, and nothing is committed: that is left to
// the `UpdateRecord` that has to follow.
Inserted InsertRecord(const TWRITTENROWS& written, TDBCONNECTION& connection, const Caller& caller,
                      TROWERRORS* errors = nullptr);

// Sets the columns of the rows that the condition selects. With keys, each row of the record changes the one with its own keys,
// which must be there; the keys themselves are not set. With `errors`, only those rows are written, their keys included.
// Without keys, the record may have one row only.
bool UpdateRecord(const TWRITTENROWS& written, const TWHERE& where, TDBCONNECTION& connection, const Caller& caller,
                  const TROWERRORS* errors = nullptr);

bool DeleteRecord(const utility::TTABLECOLUMNS& table, const TWHERE& where, TDBCONNECTION& connection, const Caller& caller);

} // namespace nrstruct_sql
