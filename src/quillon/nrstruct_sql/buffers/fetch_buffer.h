// Fetch buffers: each holds the values of one result column for all rows of a block.
//
//     auto [buffer, outcome] = Bind_Fetch_Column(operation, statement, {.operation_name = "ReadRecord", ...});
//
// One fetch fills the bound buffers of all columns; row_values.h reads them.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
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
    // Every row is NULL until a fetch has filled it, so a buffer that is never bound stays NULL. `text_length` is the most that
    // is read of a text, in UTF-16 units. Below 1 it means `Text_Length()`. The maximum is 65,535, or less if that many rows
    // would need 2 GB, which drivers cannot count. With a `driver`, the constructor allocates the memory that binding will
    // need. With `starts_short`, texts get little room at first (see `make_room`); this is for a result whose rowsets can be
    // fetched again.
    CFETCHDATA(global::TCOLUMNKIND kind, std::int32_t rows, std::int32_t text_length = 0, const DriverFacts& driver = {},
               bool starts_short = false);

    global::TCOLUMNKIND kind() const { return kind_; }
    std::int32_t rows() const { return rows_; }

    // Call this after a fetch. It returns true when a text needed more room. Then the buffer has been bound again, and the
    // rowset must be fetched again.
    bool make_room(const Statement& statement);

    // The value of a row. Rows count from 1; throws a range error for a row that does not exist.
    BufferElement row(std::int32_t number) const;

    // Binds all rows to a result column of an executed statement. If the column's own type does not suit the kind, the values
    // are fetched as real numbers or as texts, and converted when they are read. The driver's own conversion could return a
    // wrong value.
    SQLRETURN bind(const TDBCONNECTION& connection, const Statement& statement, SQLUSMALLINT column);
    // Does the same after the statement has been executed again. The buffer is bound again only if the type has changed.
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

// The number of rows that one fetch should read: `most`, or fewer if the buffers would need more than about 8 MB. `texts` is
// the number of text columns, which need nearly all of the memory.
std::int32_t Rowset_Size(std::int32_t most, std::size_t texts, const DriverFacts& driver);

// The SQL type of a result column. None after a failure.
std::optional<SQLSMALLINT> Result_Column_Type(SQLUSMALLINT column, const Statement& statement, const DriverFacts& driver);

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
// After a repair, the operation starts again by allocating its statement.
std::pair<CFETCHDATA, Outcome> Bind_Fetch_Column(const Operation& operation, const Statement& statement,
                                                 const FetchColumn& column);

// Fetches the next rowset into the bound buffers. The driver keeps the addresses of `rows` and `row_statuses` until the next
// call. Returns SQL_NO_DATA after the last row. If the driver could not read one of the rows, the result is SQL_ERROR, because
// the buffers still contain the values of an earlier row there.
SQLRETURN Fetch_Next_Rowset(const TDBCONNECTION& connection, const Statement& statement, SQLULEN& rows,
                            std::span<SQLUSMALLINT> row_statuses);

// Stores a value into a row, for an edit through the cursor; fails as `put_value` does.
inline void Set_Row_Value(const CFETCHDATA& buffer, std::int32_t row, const global::TUNIVALELEM& value,
                          const TDBCONNECTION& connection) {
    put_value(buffer.row(row), value, connection);
}

} // namespace nrstruct_sql
