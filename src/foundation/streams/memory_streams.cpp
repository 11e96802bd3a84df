#include "foundation/streams/memory_streams.h"

#include <algorithm>

#include "base/checked.h"

namespace stream_buf {

namespace {

// Copies the start of the source to the buffer, as many bytes as fit. Returns their number.
std::size_t copy_fitting(std::span<const std::uint8_t> source, std::span<std::uint8_t> buffer) {
    const std::size_t count = std::min(source.size(), buffer.size());
    std::copy_n(source.begin(), count, buffer.begin());
    return count;
}

} // namespace

namespace memory {

CSTREAMBUFFERMEMORY::CSTREAMBUFFERMEMORY(std::span<const std::uint8_t> block) : unread_(block) {
    checked::to<std::int32_t>(block.size());
}

std::size_t CSTREAMBUFFERMEMORY::Read(std::span<std::uint8_t> buffer) {
    const std::size_t count = copy_fitting(unread_, buffer);
    unread_ = unread_.subspan(count);
    return count;
}

void CSTREAMBUFFERMEMORY::Write(std::span<const std::uint8_t> bytes) {
    const std::size_t count = copy_fitting(bytes, free_);
    free_ = free_.subspan(count);
    if (count < bytes.size()) throw E_STREAM_FULL();
}

} // namespace memory

namespace dynamic {

constexpr std::size_t first_size = 256;
constexpr std::size_t largest_size = 3'758'096'384;

CSTREAMBUFFERDYNAMIC::CSTREAMBUFFERDYNAMIC() { buffer_.reserve(first_size); }

std::size_t CSTREAMBUFFERDYNAMIC::Read(std::span<std::uint8_t> buffer) {
    const std::size_t count = copy_fitting(Data(), buffer);
    read_ += count;
    return count;
}

void CSTREAMBUFFERDYNAMIC::Write(std::span<const std::uint8_t> bytes) {
    if (bytes.size() > largest_size - buffer_.size()) throw errors::STORAGE_ERROR("object too large");
    buffer_.insert(buffer_.end(), bytes.begin(), bytes.end());
}

std::int32_t CSTREAMBUFFERDYNAMIC::Length_Int() const { return checked::to<std::int32_t>(Length()); }

void CSTREAMBUFFERDYNAMIC::Reset() {
    buffer_.clear();
    read_ = 0;
}

} // namespace dynamic
} // namespace stream_buf
