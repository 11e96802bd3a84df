#include "foundation/streams/chain_buffer.h"

#include <algorithm>
#include <iterator>

#include "base/errors.h"

namespace chain_buffer {

Chain::Chain() : chunks_(1), marked_(&chunks_.front()) {}

void Chain::Append(std::span<const std::uint8_t> bytes) { Copy_Out(Reserve(bytes.size()), bytes); }

Chain::Place Chain::Reserve(std::size_t length) {
    std::list<Chunk> further;
    for (std::size_t room = Chunk_Size - fill_; room <= length; room += Chunk_Size) further.emplace_back();

    Place place;
    place.chunk_ = std::prev(chunks_.end());
    place.offset_ = fill_;
    place.length_ = length;
    chunks_.splice(chunks_.end(), further);
    fill_ = (fill_ + length) % Chunk_Size;
    Count += static_cast<std::uint32_t>(length);
    return place;
}

void Chain::Copy_Out(Place place, std::span<const std::uint8_t> bytes) {
    if (bytes.size() > place.length_) throw errors::LENGTH_ERROR("more bytes than were reserved");
    for (; !bytes.empty(); ++place.chunk_, place.offset_ = 0) {
        const auto fitting = bytes.first(std::min(bytes.size(), Chunk_Size - place.offset_));
        // `std::copy` instead of `std::ranges::copy`, because g++ 12 compiles the latter to a slow loop over single bytes here.
        std::copy(fitting.begin(), fitting.end(), place.chunk_->data.data() + place.offset_);
        bytes = bytes.subspan(fitting.size());
    }
}

void Chain::Mark_Tail() {
    marked_ = &chunks_.back();
    marked_fill_ = fill_;
}

std::span<std::uint8_t> Chain::Read() {
    // A chunk is completely filled only if there is another one after it.
    if (read_ == Chunk_Size) {
        chunks_.pop_front();
        read_ = 0;
    }
    // All bytes have been read, so the next ones can use the same chunk from its start.
    if (chunks_.size() == 1 && read_ == fill_) read_ = fill_ = marked_fill_ = 0;
    Chunk& first = chunks_.front();
    const std::size_t end = &first == marked_ ? marked_fill_ : Chunk_Size;
    const auto unread = std::span(first.data).subspan(read_, end - read_);
    read_ = end;
    return unread;
}

std::size_t CTYPEDOUTPUTSTREAM_MEMBUFFERTRANS::Read(std::span<std::uint8_t>) {
    throw errors::PROGRAM_ERROR("the stream of a chain cannot be read");
}

} // namespace chain_buffer
