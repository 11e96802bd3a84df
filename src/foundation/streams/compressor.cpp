#include "foundation/streams/compressor.h"

#include "base/root_stream.h"

namespace t3outputstream_blzpack {

namespace {

// Compressing shorter blocks takes more time than it saves.
constexpr std::size_t Raw_Threshold = 500;

auto number(std::size_t value) { return root_stream::to_bytes(static_cast<std::int32_t>(value)); }

} // namespace

void CT3OUTPUTSTREAM_BLZPACK::send(std::span<std::uint8_t> block) {
    const std::size_t packed_size = block.size() < Raw_Threshold ? block.size() : blz::Pack(block, packed_, work_memory_);
    if (packed_size < block.size()) {
        next_.Write(root_stream::to_bytes(-static_cast<std::int32_t>(packed_size)));
        next_.Write(number(block.size()));
        next_.Write(std::span(packed_).first(packed_size));
    } else {
        next_.Write(number(block.size()));
        next_.Write(block);
    }
}

} // namespace t3outputstream_blzpack
