// The memory of a send queue: a sequence of bytes without a size limit. It is stored in chunks, so appending never moves bytes.
//
// Any thread may append complete records and mark the end. One reader takes the bytes before the mark. The owner must hold a
// lock during every call. But the reader may use the bytes that it has got without this lock, while other threads append. This
// is safe because bytes before the mark do not change, and a chunk is freed only when the reader asks for the bytes after it.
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

    // Appends all bytes, or none if there is not enough memory. If a record has several parts, put them together in a memory
    // stream first. Otherwise, another thread could set the mark in the middle of the record.
    void Append(std::span<const std::uint8_t> bytes);

    // `Reserve` appends bytes whose content is not known yet, such as a length in front of its record. `Copy_Out` must fill
    // them before the next mark. Throws a LENGTH_ERROR for more bytes than were reserved.
    class Place {
        friend Chain;
        std::list<Chunk>::iterator chunk_;
        std::size_t offset_ = 0;
        std::size_t length_ = 0;
    };
    Place Reserve(std::size_t length);
    static void Copy_Out(Place place, std::span<const std::uint8_t> bytes);

    // The number of bytes that were appended or reserved. To find the length of a record, set it to 0 before the record.
    std::uint32_t Count = 0;

    // Makes all bytes that were appended so far available to the reader.
    void Mark_Tail();

    // Returns the next bytes before the mark, at most up to the end of a chunk. The result is empty when there are none. The
    // reader may use the bytes until the next call.
    std::span<std::uint8_t> Read();

    // The number of chunks in memory. It is at least 1, because the memory is kept for the next record.
    std::size_t chunk_count() const { return chunks_.size(); }

private:
    struct Chunk {
        Chunk() {} // does not initialise the bytes
        std::array<std::uint8_t, Chunk_Size> data;
    };

    std::list<Chunk> chunks_; // the last one always has free room
    std::size_t fill_ = 0;    // used bytes of the last chunk
    const Chunk* marked_;     // the chunk with the mark, which is at `marked_fill_`
    std::size_t marked_fill_ = 0;
    std::size_t read_ = 0; // the bytes of the first chunk that the reader has got
};

// Appends all written bytes to a chain. The chain must live longer than this object. Reading throws a PROGRAM_ERROR.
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
