// An interface to the process's message queue, for units that must not depend on the queue itself.
#pragma once

#include <cstdint>
#include <memory>

#include "messages/core/message.h"

namespace mpq {

class TMPQUEUEWRITER {
public:
    virtual ~TMPQUEUEWRITER() = default;
    // Puts a message into the queue. Level 0 is the lowest, 15 the highest.
    virtual void Put(std::unique_ptr<m::CMESSAGE> message, std::uint32_t level) = 0;
};

} // namespace mpq
