#include "foundation/streams/output_stream.h"

namespace t3outputstream {

BufferedFilter::BufferedFilter(CT3OUTPUTSTREAM& next, std::size_t buffer_size) : next_(next), buffer_size_(buffer_size) {
    buffer_.reserve(buffer_size);
}

void BufferedFilter::Write(std::span<const std::uint8_t> data) {
    while (data.size() > buffer_size_ - buffer_.size()) {
        const auto fitting = data.first(buffer_size_ - buffer_.size());
        buffer_.insert(buffer_.end(), fitting.begin(), fitting.end());
        data = data.subspan(fitting.size());
        send_buffer();
    }
    buffer_.insert(buffer_.end(), data.begin(), data.end());
}

void BufferedFilter::Flush() {
    send_buffer();
    next_.Flush();
}

void BufferedFilter::Close() {
    Flush();
    next_.Close();
}

void BufferedFilter::send_buffer() {
    if (buffer_.empty()) return;
    send(buffer_);
    buffer_.clear();
}

} // namespace t3outputstream
