// The queue of all messages that the process has still to handle: many threads put, one takes.
//
// A higher level is served first, within one level the order is that of the puts. So the lowest waits as long as there is
// anything else.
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
    // A range error above the highest level; the queue is unchanged then.
    void Put(unicom::Channel_Message element, std::uint32_t level) {
        if (level > highest_level) checked::fail("the queue has no such level");
        auto queued = std::make_unique<unicom::Channel_Message>(std::move(element));
        // The hand-over counts its levels from 1, the first one served.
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
