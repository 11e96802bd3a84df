// The send queue's memory: a byte sequence without a limit, in chunks, so that appending never moves what is stored.
//
// Any thread appends whole records and marks the end; one reader takes the bytes up to the mark. All calls run under a lock of
// the owner. The reader may use a span without that lock, while others append: what lies before the mark no longer changes, and
// a chunk is dropped only when the reader asks for what follows it.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <list>
#include <span>

#include "base/root_stream.h"

namespace chain_buffer {

class Chain {
    struct Chunk;

public:
    static constexpr std::size_t Chunk_Size = 1'048'576;

    Chain();
    Chain(const Chain&) = delete;
    Chain& operator=(const Chain&) = delete;

    // Appends all bytes, or none when memory runs out. A record that is built from several parts is put together before, in a
    // memory stream, so that the mark never publishes half of it.
    void Append(std::span<const std::uint8_t> bytes);

    // The same for bytes whose content is not known yet, such as a length before its record. `Copy_Out` must fill them before
    // the next mark; more bytes than were reserved are a LENGTH_ERROR.
    class Place {
        friend Chain;
        std::list<Chunk>::iterator chunk_;
        std::size_t offset_ = 0;
        std::size_t length_ = 0;
    };
    Place Reserve(std::size_t length);
    static void Copy_Out(Place place, std::span<const std::uint8_t> bytes);

    // Lets the reader have everything appended so far.
    void Mark_Tail();

    // The next marked bytes, at most the rest of a chunk; empty when there are none. They are the reader's until the next call.
    std::span<std::uint8_t> Read();

    // At least one: memory is kept for the next record.
    std::size_t chunk_count() const { return chunks_.size(); }

private:
    struct Chunk {
        Chunk() {} // leaves the bytes as they are
        std::array<std::uint8_t, Chunk_Size> data;
    };

    std::list<Chunk> chunks_; // the last one always has free room
    std::size_t fill_ = 0;    // used bytes of the last chunk
    const Chunk* marked_;     // up to `marked_fill_` of this one
    std::size_t marked_fill_ = 0;
    std::size_t read_ = 0; // bytes of the first chunk that have been handed out
};

// Appends what is written to a chain, which outlives it. Reading is a PROGRAM_ERROR.
class CTYPEDOUTPUTSTREAM_MEMBUFFERTRANS final : public root_stream::ROOT_STREAM {
public:
    explicit CTYPEDOUTPUTSTREAM_MEMBUFFERTRANS(Chain& chain) : chain_(&chain) {}
    void Attach(Chain& chain) { chain_ = &chain; }

    void Write(std::span<const std::uint8_t> bytes) override { chain_->Append(bytes); }
    std::size_t Read(std::span<std::uint8_t> buffer) override;

private:
    Chain* chain_;
};

} // namespace chain_buffer
