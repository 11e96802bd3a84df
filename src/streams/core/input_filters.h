// The reading side of the filters between a connection's transport and its protocol. The writing side is in
// foundation/streams/: scrambler.h describes the scrambled form, compressor.h the compressed form.
#pragma once

#include <array>
#include <cstdint>
#include <memory>

#include "foundation/streams/compressor.h"
#include "foundation/streams/scrambler.h"
#include "streams/core/data_streams.h"
#include "streams/core/input_stream.h"
#include "streams/core/stream_chain.h"

namespace t3inputstream_krvcr {

// Reverses the scrambling, in the buffer of the stream below.
class CT3INPUTSTREAM_KRVCR final : public t3inputstream::CT3INPUTSTREAM {
public:
    explicit CT3INPUTSTREAM_KRVCR(t3inputstream::CT3INPUTSTREAM& source) : source_(source) {}

private:
    t3inputstream::TDATABLOCK fetch() override;

    t3inputstream::CT3INPUTSTREAM& source_;
    std::uint8_t key_ = krvcr::starting_key();
};

} // namespace t3inputstream_krvcr

namespace t3inputstream_blzpack {

// Unpacks compressed blocks. Writers send no end mark, so the end of the stream below is always an error. A block that no
// writer creates is an error, too.
class CT3INPUTSTREAM_BLZPACK final : public t3inputstream::CT3INPUTSTREAM {
public:
    explicit CT3INPUTSTREAM_BLZPACK(t3inputstream::CT3INPUTSTREAM& source) : source_(source) {}

private:
    t3inputstream::TDATABLOCK fetch() override;
    t3inputstream::TDATABLOCK failure();
    bool read_length(std::int32_t& length);

    static constexpr std::size_t largest_block = t3outputstream_blzpack::Max_Block_Size;

    t3datainputstream::TDATAINPUTSTREAM source_;
    std::array<std::uint8_t, largest_block> block_;
    std::array<std::uint8_t, blz::Max_Packed_Size(largest_block)> packed_;
};

} // namespace t3inputstream_blzpack

namespace t3streamchain {

// These functions put a pair of filters on top of the chain.
void push_scrambler(Stream_Chain& chain);
void push_compressor(Stream_Chain& chain);

} // namespace t3streamchain
