// Fetch buffers: each holds the values of one result column for all rows of a block.
//
//     auto [buffer, outcome] = Bind_Fetch_Column(operation, statement, {.operation_name = "ReadRecord", ...});
//
// One fetch fills the bound buffers of all columns; row_values.h reads them.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>
#include <utility>

#include "quillon/nrstruct_sql/buffers/buffer_element.h"
#include "quillon/nrstruct_sql/buffers/fetch_memory.h"
#include "quillon/nrstruct_sql/statement.h"

namespace nrstruct_sql {

// The driver writes into a bound buffer until its statement is freed or bound to another, so it must live as long. The object
// may move: its memory stays where it is.
class CFETCHDATA {
public:
    // Every row is NULL until a fetch has filled it, and a buffer that is never bound stays so. `text_length` is the most that
    // is read of a text, in UTF-16 units: below 1 it is `Text_Length()`, and 65,535 is the most, or less where so many rows
    // would need 2 GB, which drivers cannot count. Who names the driver gets the memory that binding will need at once. With
    // `starts_short`, for a result of which each rowset can be fetched again, texts get little room at first; see `make_room`.
    CFETCHDATA(global::TCOLUMNKIND kind, std::int32_t rows, std::int32_t text_length = 0, const DriverFacts& driver = {},
               bool starts_short = false);

    global::TCOLUMNKIND kind() const { return kind_; }
    std::int32_t rows() const { return rows_; }

    // After a fetch. True when a text needed more room: the buffer is bound anew, and the rowset must be fetched again.
    bool make_room(const Statement& statement);

    // The value of a row, from 1 on; a range error for any other.
    BufferElement row(std::int32_t number) const;

    // Binds all rows to a result column of an executed statement. Where the column's own type does not suit the kind, the
    // values come as reals or spelled, and are converted when they are read: drivers would make something up.
    SQLRETURN bind(const TDBCONNECTION& connection, const Statement& statement, SQLUSMALLINT column);
    // The same after the statement has been executed again; asks nothing of the driver unless the type has changed.
    SQLRETURN bind_again(const TDBCONNECTION& connection, const Statement& statement, SQLUSMALLINT column);

private:
    std::size_t room() const;
    std::size_t row_size() const; // bytes
    SQLRETURN bind_as(const BufferForm& form, const Statement& statement, SQLUSMALLINT column);

    global::TCOLUMNKIND kind_;
    std::int32_t rows_;
    std::size_t longest_text_; // that is read
    std::size_t text_length_;  // for which there is room
    BufferForm form_;
    SQLUSMALLINT column_ = 0; // to which it is bound
    bool has_zero_date_ = true;
    SQLSMALLINT wanted_type_ = 0; // of the form that was last asked for; a driver may have refused it
    FetchMemory memory_;
};

struct FetchColumn {
    std::string_view operation_name; // as error texts call it
    std::string_view message_tail;   // the end of the error text
    Position position;               // the first of 20 codes
    bool repair = false;             // after a failure, as in `Step`
    bool report = false;

    global::TCOLUMNKIND kind;
    std::int32_t number;          // as the error text counts
    SQLUSMALLINT result_column;   // as the statement counts
    std::int32_t rows;            // of a block
    std::int32_t text_length = 0; // as for CFETCHDATA
    bool starts_short = false;    // likewise
};

// Makes a buffer and binds it to a result column of an executed statement. A failure sets the connection's last error text.
// After a repair the operation starts again at its allocation.
std::pair<CFETCHDATA, Outcome> Bind_Fetch_Column(const Operation& operation, const Statement& statement,
                                                 const FetchColumn& column);

// Fetches the next rowset into the bound buffers; the driver keeps both addresses until the next call. SQL_NO_DATA behind the
// last row. A row that the driver could not read is an SQL_ERROR, since the buffers still hold there what an earlier one has
// left.
SQLRETURN Fetch_Next_Rowset(const TDBCONNECTION& connection, const Statement& statement, SQLULEN& rows,
                            std::span<SQLUSMALLINT> row_statuses);

// Stores a value into a row, for an edit through the cursor; fails as `put_value` does.
inline void Set_Row_Value(const CFETCHDATA& buffer, std::int32_t row, const global::TUNIVALELEM& value,
                          const TDBCONNECTION& connection) {
    put_value(buffer.row(row), value, connection);
}

} // namespace nrstruct_sql
