// A file that is open for reading, as a serialisation stream.
#pragma once

#include <algorithm>
#include <string_view>

#include "base/errors.h"
#include "base/root_stream.h"
#include "platform/files/byte_file.h"

namespace stream_buf {

// The file stays the caller's, who may also read from it directly.
class FileInput final : public root_stream::ROOT_STREAM {
public:
    explicit FileInput(platform::ByteFile& file) : file_(file) {}

    void Write(std::span<const std::uint8_t>) override { throw errors::PROGRAM_ERROR("write into a file that is read"); }
    std::size_t Read(std::span<std::uint8_t> buffer) override {
        const std::string_view bytes = file_.ahead().substr(0, buffer.size());
        std::ranges::copy(bytes, buffer.begin());
        file_.skip(bytes.size());
        return bytes.size();
    }

private:
    platform::ByteFile& file_;
};

} // namespace stream_buf
