// A serialisation stream that writes to and reads from bytes in memory, for tests of serialised forms.
#pragma once

#include <algorithm>
#include <cstdint>
#include <initializer_list>
#include <limits>
#include <vector>

#include "base/root_stream.h"

class ByteStream : public root_stream::ROOT_STREAM {
public:
    std::vector<std::uint8_t> bytes;
    std::size_t position = 0;                                           // of the next read
    std::size_t longest_read = std::numeric_limits<std::size_t>::max(); // a stream may deliver less than it is asked for

    ByteStream() = default;
    ByteStream(std::initializer_list<std::uint8_t> content) : bytes(content) {}
    explicit ByteStream(std::vector<std::uint8_t> content) : bytes(std::move(content)) {}

    void Write(std::span<const std::uint8_t> written) override { bytes.insert(bytes.end(), written.begin(), written.end()); }

    std::size_t Read(std::span<std::uint8_t> buffer) override {
        const std::size_t count = std::min({buffer.size(), bytes.size() - position, longest_read});
        std::copy_n(bytes.begin() + static_cast<std::ptrdiff_t>(position), count, buffer.begin());
        position += count;
        return count;
    }

    bool at_end() const { return position == bytes.size(); }
};

// The bytes that a value writes.
template <class T>
std::vector<std::uint8_t> bytes_of(const T& value) {
    ByteStream stream;
    put(stream, value);
    return stream.bytes;
}
