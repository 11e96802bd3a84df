// Inserts many rows with one execution of a statement, by arrays of parameters.
//
// A failure is neither reported nor rolled back here. The caller learns only whether all rows were inserted, and must repeat
// them one by one to find the row that failed. So arrays are used only for tables in which a rollback leaves no trace of the
// insert.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "quillon/nrstruct_sql/buffers/parameter_buffer.h"
#include "quillon/tables/rows/record_write.h"

namespace nrstruct_sql {

class RowArrays {
public:
    // `columns` are the positions in the structure of those that are the statement's parameters.
    RowArrays(const TWRITTENROWS& written, std::span<const std::int32_t> columns, TDBCONNECTION& connection);

    enum class Result : std::uint8_t {
        done,       // each row, and without a remark
        unsuitable, // the table is, or may be, and no row has been sent
        failed,     // also for a value that its column cannot hold
    };

    // Executes the insert for the rows from this one on. The position is the first of two codes.
    Result execute(const SqlText& sql, std::int32_t first_row, Position position);

    // --- after a failure

    // The first row that the driver has not reported as inserted.
    std::int32_t first_in_doubt() const;
    Statement& statement() { return statement_; } // has the diagnostics

private:
    struct Array {
        std::int32_t column;
        std::vector<std::byte> values = {};
        std::vector<SQLLEN> indicators = {};
    };

    std::optional<bool> leaves_traces();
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

    Parameters names_; // for the question about the table

    // --- the current block
    std::int32_t first_ = 1;
    std::vector<SQLUSMALLINT> statuses_; // one for each of its rows
    SQLULEN processed_ = 0;

    Statement statement_; // behind the buffers, so that it goes first
};

} // namespace nrstruct_sql
