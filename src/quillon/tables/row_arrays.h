// The rows of a record as arrays of parameters: one execution of a statement takes many of them.
//
// Nothing is reported or taken back here. The caller learns only whether all went well.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "quillon/tables/record_write.h"

namespace nrstruct_sql {

class RowArrays {
public:
    // `columns` are the positions in the structure of those that are the statement's parameters.
    RowArrays(const TWRITTENROWS& written, std::span<const std::int32_t> columns, TDBCONNECTION& connection);

    // Executes the text for the rows from this one on. True only when each has succeeded without a remark; false also for a
    // value that its column cannot hold. The position is the first of two codes.
    bool execute(const SqlText& sql, std::int32_t first_row, Position position);

    // --- after a failure

    // The first row of which the driver has not said that it is done.
    std::int32_t first_in_doubt() const;
    Statement& statement() { return statement_; } // has the diagnostics

private:
    struct Array {
        std::int32_t column;
        std::vector<std::byte> values = {};
        std::vector<SQLLEN> indicators = {};
    };

    const global::TUNIVALELEM& value(std::int32_t row, std::int32_t column) const;
    std::size_t text_length(std::int32_t row, std::int32_t column) const;
    std::size_t rows_that_fit() const;
    bool bind(Array& array, SQLUSMALLINT number);
    bool execute_block(const SqlText& sql, Position position);

    const utility::TTABLECOLUMNS& table_;
    const std::span<const global::TUNIVALELEM> values_; // row by row
    const std::int32_t rows_, width_;
    TDBCONNECTION& connection_;
    std::vector<Array> arrays_;

    // --- the current block
    std::int32_t first_ = 1;
    std::vector<SQLUSMALLINT> statuses_; // one for each of its rows
    SQLULEN processed_ = 0;

    Statement statement_; // behind the buffers, so that it goes first
};

} // namespace nrstruct_sql
