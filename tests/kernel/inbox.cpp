#include "tests/kernel/inbox.h"

#include <utility>

#include "messages/core/class_registry.h"

namespace stand_in {

std::unique_ptr<m::CMESSAGE> Inbox::Arrived::match(const Wanted& wanted) {
    if (wanted(*message)) return std::move(message);
    if (envelope && wanted(*envelope)) return std::move(envelope);
    return nullptr;
}

void Inbox::put(std::unique_ptr<m::CMESSAGE> message, std::unique_ptr<m::CMESSAGE> envelope) {
    Arrived arrived{std::move(message), std::move(envelope)};
    std::unique_lock guard(lock_);
    for (auto at = waiting_.begin(); at != waiting_.end(); ++at) {
        Waiting& waiting = **at;
        waiting.found = arrived.match(waiting.wanted);
        if (!waiting.found) continue;
        waiting_.erase(at);
        guard.unlock();
        return waiting.woken.set();
    }
    arrived_.push_back(std::move(arrived));
}

std::unique_ptr<m::CMESSAGE> Inbox::take(const Wanted& wanted, std::chrono::milliseconds limit) {
    Waiting waiting{wanted};
    {
        const std::scoped_lock guard(lock_);
        for (auto at = arrived_.begin(); at != arrived_.end(); ++at) {
            if (auto found = at->match(wanted)) {
                arrived_.erase(at);
                return found;
            }
        }
        waiting_.push_back(&waiting);
    }
    if (waiting.woken.wait(limit) == platform::WaitResult::TIMED_OUT) {
        std::unique_lock guard(lock_);
        if (std::erase(waiting_, &waiting) == 0) { // `put` has found a message and is about to wake this thread
            guard.unlock();
            waiting.woken.wait(std::nullopt);
        }
    }
    return std::move(waiting.found);
}

std::string Inbox::left_over() {
    const std::scoped_lock guard(lock_);
    std::string names;
    for (const Arrived& arrived : arrived_) names.append(" ").append(messages::External_Name(*arrived.message));
    return names;
}

} // namespace stand_in
