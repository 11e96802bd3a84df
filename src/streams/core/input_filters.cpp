#include "streams/core/input_filters.h"

#include <span>

using t3inputstream::CT3ISE_CONNECTIONCLOSEDUNEXPECTEDLY;
using t3inputstream::TDATABLOCK;

namespace t3inputstream_krvcr {

TDATABLOCK CT3INPUTSTREAM_KRVCR::fetch() {
    TDATABLOCK block = source_.Read();
    key_ = krvcr::Descramble(key_, block.Data);
    return block;
}

} // namespace t3inputstream_krvcr

namespace t3inputstream_blzpack {

TDATABLOCK CT3INPUTSTREAM_BLZPACK::fetch() {
    const auto invalid = [] {
        return TDATABLOCK{{}, std::make_unique<CT3ISE_CONNECTIONCLOSEDUNEXPECTEDLY>("Invalid compressed block.")};
    };
    const auto fits = [](std::int64_t length, std::size_t most) {
        return length > 0 && length <= static_cast<std::int64_t>(most);
    };

    std::int32_t length = 0;
    if (!read_length(length)) return failure();
    if (length > 0) {
        if (!fits(length, block_.size())) return invalid();
        const auto stored = std::span(block_).first(static_cast<std::size_t>(length));
        return source_.fill(stored) ? TDATABLOCK{stored, nullptr} : failure();
    }

    const std::int64_t packed_length = -std::int64_t{length};
    if (!read_length(length)) return failure();
    if (!fits(packed_length, packed_.size()) || !fits(length, block_.size())) return invalid();
    const auto packed = std::span(packed_).first(static_cast<std::size_t>(packed_length));
    const auto block = std::span(block_).first(static_cast<std::size_t>(length));
    if (!source_.fill(packed)) return failure();
    return blz::Depack(packed, block) ? TDATABLOCK{block, nullptr} : invalid();
}

bool CT3INPUTSTREAM_BLZPACK::read_length(std::int32_t& length) {
    std::array<std::uint8_t, sizeof length> bytes;
    const bool read = source_.fill(bytes);
    if (read) length = root_stream::from_bytes<std::int32_t>(bytes);
    return read;
}

TDATABLOCK CT3INPUTSTREAM_BLZPACK::failure() {
    TDATABLOCK result{{}, source_.Last_Error()};
    if (!result.Error) {
        result.Error = std::make_unique<CT3ISE_CONNECTIONCLOSEDUNEXPECTEDLY>("Connection closed unexpectedly.");
    }
    return result;
}

} // namespace t3inputstream_blzpack

namespace t3streamchain {

namespace {

template <class Input, class Output>
void push(Stream_Chain& chain) {
    const auto [input, output] = chain.Top();
    chain.Push(std::make_unique<Input>(input), std::make_unique<Output>(output));
}

} // namespace

void push_scrambler(Stream_Chain& chain) {
    push<t3inputstream_krvcr::CT3INPUTSTREAM_KRVCR, t3outputstream_krvcr::CT3OUTPUTSTREAM_KRVCR>(chain);
}

void push_compressor(Stream_Chain& chain) {
    push<t3inputstream_blzpack::CT3INPUTSTREAM_BLZPACK, t3outputstream_blzpack::CT3OUTPUTSTREAM_BLZPACK>(chain);
}

} // namespace t3streamchain
