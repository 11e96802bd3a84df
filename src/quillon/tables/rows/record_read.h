// Reading and counting the rows of a table.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string_view>

#include "base/enumeration.h"
#include "quillon/tables/rows/key_condition.h"

namespace nrstruct_sql {

struct TREADING {
    // In place of a number of rows:
    static constexpr std::int32_t one_row = 0;     // which must be there
    static constexpr std::int32_t all_rows = -1;   // up to the limit
    static constexpr std::int32_t count_rows = -2; // the same, but none when there are more

    // Memory holds at most this number of rows. All full blocks of a larger result, except the last, are passed to
    // `send_block`.
    static constexpr std::int32_t block_size = 1024;

    const utility::TTABLECOLUMNS& table;
    const TWHERE& where;
    std::int32_t rows = one_row; // wanted
    std::int32_t row_limit = 1;
    std::function<void(const global::TUNIVAL& block)> send_block = {}; // needed for a limit above a block
    std::int32_t driver_limit = 0; // above 0: the driver, which else loads the whole result, is asked for no more rows
};

struct TREADROWS {
    // A record with the columns of the structure; those that the table lacks are not valid. No record, but a `NAN` value, when
    // there were more rows than the limit or the memory allows.
    global::TUNIVAL rows;
    bool success = false;
    bool has_more = false; // the limit has cut the result
};

// Reads the rows. Failures are reported. Blocks that were sent before a failure are not the complete result.
TREADROWS EventRead(const TREADING& reading, TDBCONNECTION& connection, const Caller& caller);

// Counts the rows. None after a failure, which is reported. The transaction stays open.
std::optional<std::int64_t> Count_Rows(const utility::TTABLECOLUMNS& table, const TWHERE& where, const Operation& operation);
// What a count does with rows that another client has locked. MariaDB can skip them from version 10.6 on.
enum class LockedRows : bool { await, skip };
// Does the same for an operation that writes these rows. It counts the rows that a write finds now, which are not always those
// that the transaction reads (`DriverFacts::counts_deleted_rows`). On SQLite, it first locks the database.
std::optional<std::int64_t> Count_Rows_To_Write(const utility::TTABLECOLUMNS& table, const TWHERE& where,
                                                const Operation& operation, LockedRows locked = LockedRows::await);

// How Oracle stores a table. An index-organised table (`TT_IOT`) has no row numbers of its own.
ENUMERATION(TTABLETYPE, std::uint8_t, TT_UNKNOWN, TT_NORMAL, TT_IOT)
TTABLETYPE Get_Table_Type(std::string_view table_name, TDBCONNECTION& connection, const Caller& caller);

} // namespace nrstruct_sql
