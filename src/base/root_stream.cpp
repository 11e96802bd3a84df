#include "base/root_stream.h"

#include "base/errors.h"

namespace root_stream {

void read_all(ROOT_STREAM& stream, std::span<std::uint8_t> buffer) {
    while (!buffer.empty()) {
        const std::size_t count = stream.Read(buffer);
        if (count == 0) throw errors::END_ERROR("the stream ends inside a value");
        buffer = buffer.subspan(count);
    }
}

} // namespace root_stream
