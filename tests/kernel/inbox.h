// What processes have sent, for threads that each wait for one message.
#pragma once

#include <chrono>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "messages/core/message.h"
#include "platform/event.h"

namespace stand_in {

class Inbox {
public:
    using Wanted = std::function<bool(const m::CMESSAGE&)>;

    // A message to another process comes in its envelope, and whoever waits for either of the two gets it.
    void put(std::unique_ptr<m::CMESSAGE> message, std::unique_ptr<m::CMESSAGE> envelope);

    // The oldest message that is wanted, or null when the time is over. All others stay.
    std::unique_ptr<m::CMESSAGE> take(const Wanted& wanted, std::chrono::milliseconds limit);

    // The classes of the messages that nobody has taken.
    std::string left_over();

private:
    struct Arrived {
        std::unique_ptr<m::CMESSAGE> message;
        std::unique_ptr<m::CMESSAGE> envelope; // or null

        // Hands out the one of the two that is wanted, or null.
        std::unique_ptr<m::CMESSAGE> match(const Wanted& wanted);
    };
    // A message goes straight to the thread that waits for it, and wakes no other.
    struct Waiting {
        const Wanted& wanted;
        std::unique_ptr<m::CMESSAGE> found{};
        platform::Event woken{platform::EventState::NOT_SIGNALLED, platform::EventReset::AUTOMATIC};
    };

    std::mutex lock_; // guards what follows
    std::deque<Arrived> arrived_;
    std::vector<Waiting*> waiting_;
};

} // namespace stand_in
