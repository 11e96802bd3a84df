// Connects the serialisation of messages to a pair of byte streams. One thread may read while another one writes.
#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <memory>
#include <span>

#include "base/root_stream.h"
#include "foundation/streams/output_stream.h"
#include "streams/core/data_streams.h"

namespace t3stream_typedstream_wrapper {

class CT3STREAM_TO_TYPEDSTREAM final : public root_stream::ROOT_STREAM {
public:
    CT3STREAM_TO_TYPEDSTREAM(t3inputstream::CT3INPUTSTREAM& input, t3outputstream::CT3OUTPUTSTREAM& output)
        : input_(input), output_(output) {}

    // Always fills the buffer. Throws END_ERROR when the stream fails or ends before that. `Last_Error` then returns the
    // reason.
    std::size_t Read(std::span<std::uint8_t> buffer) override;
    void Write(std::span<const std::uint8_t> bytes) override;
    std::unique_ptr<t3inputstream::CT3INPUTSTREAMEXCEPTION> Last_Error() { return input_.Last_Error(); }

    // Keeps the first 64 bytes that are read after this call, to show the beginning of a message that cannot be decoded.
    void Reset();
    std::span<const std::uint8_t> Captured_Bytes() const { return std::span(captured_).first(captured_count_); }

    // The totals since the beginning. Any thread may call these functions.
    std::int64_t Bytes_Read() const { return bytes_read_.load(std::memory_order_relaxed); }
    std::int64_t Bytes_Written() const { return bytes_written_.load(std::memory_order_relaxed); }

private:
    t3datainputstream::TDATAINPUTSTREAM input_;
    t3outputstream::CT3OUTPUTSTREAM& output_;
    std::array<std::uint8_t, 64> captured_{};
    std::size_t captured_count_ = captured_.size(); // full, so nothing is kept before `Reset`
    std::atomic<std::int64_t> bytes_read_ = 0;      // only one thread changes each counter
    std::atomic<std::int64_t> bytes_written_ = 0;
};

} // namespace t3stream_typedstream_wrapper
