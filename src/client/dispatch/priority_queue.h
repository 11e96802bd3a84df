// The queue of the messages that the process still has to handle. Any thread may put messages into it; one thread takes them
// out.
//
// Messages of a higher level are taken first. Messages of the same level keep their order. So a message of the lowest level
// waits until there are no others.
#pragma once

#include <cstdint>
#include <memory>
#include <utility>

#include "base/checked.h"
#include "client/dispatch/channel.h"
#include "process/locks/work_queue.h"

namespace queueprio_mpsc {

inline constexpr std::uint32_t highest_level = 15;

class TQUEUE {
public:
    // Throws a RANGE_ERROR for a level above the highest one, and leaves the queue unchanged then.
    void Put(unicom::Channel_Message element, std::uint32_t level) {
        if (level > highest_level) checked::fail("the queue has no such level");
        auto queued = std::make_unique<unicom::Channel_Message>(std::move(element));
        // `queue_` counts its levels from 1, and level 1 is taken first.
        static_cast<void>(queue_.Put_Level(static_cast<std::int32_t>(highest_level - level) + 1, queued));
    }

    // Waits while the queue is empty.
    unicom::Channel_Message Get() {
        for (;;) {
            if (const auto element = queue_.Get(-1)) return std::move(*element);
        }
    }

    std::int32_t Count() const { return queue_.Length(); }
    bool Is_Empty() const { return Count() == 0; }

private:
    semqueue::TSEMQUEUE<unicom::Channel_Message> queue_{highest_level + 1};
};

} // namespace queueprio_mpsc
