#include "quillon/nrstruct_sql/buffers/fetch_memory.h"

#include <algorithm>
#include <span>
#include <utility>
#include <vector>

namespace nrstruct_sql {

namespace {

constexpr std::size_t large = 1 << 20; // blocks of this size are returned to the system immediately when they are freed
constexpr std::size_t most_kept = 256 << 10;

struct Kept {
    std::unique_ptr<std::byte[]> memory;
    std::size_t size;
    std::size_t used;
};
thread_local std::vector<Kept> kept;

std::unique_ptr<std::byte[]> take(std::size_t size) {
    const auto known = std::ranges::find(kept, size, &Kept::size);
    if (known == kept.end()) return std::make_unique_for_overwrite<std::byte[]>(size);
    auto memory = std::move(known->memory);
    kept.erase(known);
    return memory;
}

} // namespace

FetchMemory::FetchMemory(std::size_t rows, std::size_t row_size) : rows_(rows), row_size_(row_size), memory_(take(size())) {
    std::fill_n(indicators(), rows, SQLLEN{SQL_NULL_DATA});
}

FetchMemory::~FetchMemory() {
    if (!memory_ || size() < large) return;
    const std::size_t own = used();
    std::size_t all = own;
    for (const Kept& each : kept) all += each.used;
    if (all <= most_kept) kept.push_back({std::move(memory_), size(), own});
}

// The size of the memory up to the last row into which a driver has written.
std::size_t FetchMemory::used() const {
    const std::span<const SQLLEN> all(indicators(), rows_);
    const auto last = std::find_if(all.rbegin(), all.rend(), [](SQLLEN each) { return each != SQL_NULL_DATA; });
    return static_cast<std::size_t>(all.rend() - last) * row_size_;
}

} // namespace nrstruct_sql
