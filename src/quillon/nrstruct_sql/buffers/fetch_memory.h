// Provides the memory of fetch buffers, and uses it again for later ones.
//
// A text column has room for a thousand long texts, but mostly gets a few short ones. For a small result, the operating system
// would take longer to provide new memory than the database takes to answer. So each thread keeps the memory that its last
// columns have hardly used, up to 256 KB in all.
#pragma once

#include <cstddef>
#include <memory>

#include "quillon/nrstruct_sql/odbc.h"

namespace nrstruct_sql {

// The indicators and values of a column's rows. At first all rows are NULL; the values are not cleared.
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
