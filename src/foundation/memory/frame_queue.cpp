#include "foundation/memory/frame_queue.h"

#include <algorithm>
#include <utility>

#include "base/errors.h"

namespace queue_frame4 {

TQUEUE::TQUEUE() { frames_.emplace_back(STANDARD_FRAME_SIZE); }

std::uint8_t* TQUEUE::Reserve(std::int32_t length) {
    if (length < 0) throw errors::RANGE_ERROR("a negative reservation");
    const auto wanted = static_cast<std::size_t>(length);
    if (frames_.back().Fill + wanted >= frames_.back().Size) frames_.emplace_back(std::max(wanted, STANDARD_FRAME_SIZE));
    reserved_ = wanted;
    return frames_.back().data.get() + frames_.back().Fill;
}

void TQUEUE::Commit() { frames_.back().Fill += std::exchange(reserved_, 0); }

TCHUNK TQUEUE::Readable() {
    while (read_ == frames_.front().Fill) {
        if (frames_.size() == 1) return {};
        frames_.pop_front();
        read_ = 0;
    }
    return {frames_.front().data.get() + read_, frames_.front().Fill - read_};
}

void TQUEUE::Advance(std::int32_t length) {
    if (length < 0 || std::cmp_greater(length, Readable().size())) throw errors::RANGE_ERROR("beyond the readable bytes");
    read_ += static_cast<std::size_t>(length);
}

} // namespace queue_frame4
