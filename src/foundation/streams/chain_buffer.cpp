#include "foundation/streams/chain_buffer.h"

#include <algorithm>
#include <iterator>

namespace chain_buffer {

Chain::Chain() : chunks_(1), marked_(&chunks_.front()) {}

void Chain::Append(std::span<const std::uint8_t> bytes) {
    std::list<Chunk> further;
    for (std::size_t room = Chunk_Size - fill_; room <= bytes.size(); room += Chunk_Size) further.emplace_back();

    auto chunk = std::prev(chunks_.end());
    chunks_.splice(chunks_.end(), further);
    while (bytes.size() >= Chunk_Size - fill_) {
        const auto fitting = bytes.first(Chunk_Size - fill_);
        std::ranges::copy(fitting, chunk->data.begin() + static_cast<std::ptrdiff_t>(fill_));
        bytes = bytes.subspan(fitting.size());
        ++chunk;
        fill_ = 0;
    }
    std::ranges::copy(bytes, chunk->data.begin() + static_cast<std::ptrdiff_t>(fill_));
    fill_ += bytes.size();
}

void Chain::Mark_Tail() {
    marked_ = &chunks_.back();
    marked_fill_ = fill_;
}

std::span<std::uint8_t> Chain::Read() {
    // A chunk is full only when another one follows.
    if (read_ == Chunk_Size) {
        chunks_.pop_front();
        read_ = 0;
    }
    Chunk& first = chunks_.front();
    const std::size_t end = &first == marked_ ? marked_fill_ : Chunk_Size;
    const auto unread = std::span(first.data).subspan(read_, end - read_);
    read_ = end;
    return unread;
}

} // namespace chain_buffer
