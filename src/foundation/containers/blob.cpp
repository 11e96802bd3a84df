#include "foundation/containers/blob.h"

#include "base/checked.h"

namespace controlledblob {

CBLOB CBLOB::Create(std::span<const std::uint8_t> bytes) {
    CBLOB blob;
    if (!bytes.empty()) Append(blob, bytes);
    return blob;
}

void CBLOB::put(root_stream::ROOT_STREAM& stream) const {
    root_stream::put(stream, checked::to<std::int32_t>(size()));
    if (size() > 0) stream.Write(bytes());
}

void CBLOB::get(root_stream::ROOT_STREAM& stream) {
    const auto length = root_stream::get<std::int32_t>(stream);
    if (length == 0) {
        Data.reset();
    } else if (length < 0) {
        Data = Block{};
    } else {
        Data = root_stream::read_buffer<Block>(stream, static_cast<std::size_t>(length));
    }
}

void Append(CBLOB& blob, std::span<const std::uint8_t> bytes) {
    checked::to<std::int32_t>(checked::add(blob.size(), bytes.size()));
    // The bytes are copied first, because `insert` must not get elements of the vector itself.
    CBLOB::Block added(bytes.begin(), bytes.end());
    if (blob.Data) {
        blob.Data->insert(blob.Data->end(), added.begin(), added.end());
    } else {
        blob.Data = std::move(added);
    }
}

} // namespace controlledblob
