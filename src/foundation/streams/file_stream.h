// A serialisation stream that reads from an open file.
#pragma once

#include <algorithm>
#include <string_view>

#include "base/errors.h"
#include "base/root_stream.h"
#include "platform/files/byte_file.h"

namespace stream_buf {

// Does not own the file. The caller may also read from the file directly.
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
