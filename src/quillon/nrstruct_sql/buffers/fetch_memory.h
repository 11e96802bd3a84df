// The memory of fetch buffers.
//
// A text column has room for a thousand long texts and mostly gets a few short ones. For a small result, the system would take
// longer to hand out the pages than the database takes to answer. So each thread keeps what its last columns have hardly used,
// up to 256 KB in all.
#pragma once

#include <cstddef>
#include <memory>

#include "quillon/nrstruct_sql/odbc.h"

namespace nrstruct_sql {

// Indicators and values of so many rows. Values are left as they were; all rows are NULL.
class FetchMemory {
public:
    FetchMemory(std::size_t rows, std::size_t row_size);
    FetchMemory(FetchMemory&&) noexcept = default;
    FetchMemory& operator=(FetchMemory&&) noexcept = default;
    ~FetchMemory();

    SQLLEN* indicators() const { return reinterpret_cast<SQLLEN*>(memory_.get()); }
    std::byte* values() const { return memory_.get() + rows_ * sizeof(SQLLEN); }

private:
    std::size_t size() const { return rows_ * (sizeof(SQLLEN) + row_size_); }
    std::size_t used() const;

    std::size_t rows_, row_size_;
    std::unique_ptr<std::byte[]> memory_;
};

} // namespace nrstruct_sql
