#include "streams/core/typed_stream.h"

#include <algorithm>

namespace t3stream_typedstream_wrapper {

namespace {

void count(std::atomic<std::int64_t>& counter, std::size_t bytes) {
    counter.store(counter.load(std::memory_order_relaxed) + static_cast<std::int64_t>(bytes), std::memory_order_relaxed);
}

} // namespace

std::size_t CT3STREAM_TO_TYPEDSTREAM::Read(std::span<std::uint8_t> buffer) {
    input_.Read_Exact(buffer);
    count(bytes_read_, buffer.size());
    const std::size_t kept = std::min(buffer.size(), captured_.size() - captured_count_);
    std::copy_n(buffer.begin(), kept, captured_.begin() + static_cast<std::ptrdiff_t>(captured_count_));
    captured_count_ += kept;
    return buffer.size();
}

void CT3STREAM_TO_TYPEDSTREAM::Write(std::span<const std::uint8_t> bytes) {
    if (bytes.empty()) return;
    output_.Write(bytes);
    count(bytes_written_, bytes.size());
}

void CT3STREAM_TO_TYPEDSTREAM::Reset() { captured_count_ = 0; }

} // namespace t3stream_typedstream_wrapper
