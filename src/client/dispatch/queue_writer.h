// A way into the process's message queue for units that do not know the queue.
#pragma once

#include <cstdint>
#include <memory>

#include "messages/core/message.h"

namespace mpq {

class TMPQUEUEWRITER {
public:
    virtual ~TMPQUEUEWRITER() = default;
    // The message belongs to the queue from then on. Levels as in the queue: 0 lowest, 15 highest.
    virtual void Put(std::unique_ptr<m::CMESSAGE> message, std::uint32_t level) = 0;
};

} // namespace mpq
