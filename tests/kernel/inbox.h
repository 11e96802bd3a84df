// Keeps the messages that processes have sent, until a thread that waits for one of them takes it.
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

    // A message to another process arrives packed in an envelope message. A thread can wait for the message or for its
    // envelope; when one of them is taken, the other one is gone, too.
    void put(std::unique_ptr<m::CMESSAGE> message, std::unique_ptr<m::CMESSAGE> envelope);

    // Waits for a message that `wanted` accepts, and returns the oldest one, or null when the time is over. All others stay.
    std::unique_ptr<m::CMESSAGE> take(const Wanted& wanted, std::chrono::milliseconds limit);

    // The class names of the messages that nobody has taken.
    std::string left_over();

private:
    struct Arrived {
        std::unique_ptr<m::CMESSAGE> message;
        std::unique_ptr<m::CMESSAGE> envelope; // null when the message came without one

        // Returns the message or its envelope, whichever is wanted, or null.
        std::unique_ptr<m::CMESSAGE> match(const Wanted& wanted);
    };
    // A thread that waits. A new message is given directly to the thread that waits for it, and wakes no other thread.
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
