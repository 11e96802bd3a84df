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
    const std::scoped_lock guard(lock_);
    Arrived arrived{std::move(message), std::move(envelope)};
    for (Waiting* const waiting : waiting_) {
        if (waiting->found) continue;
        waiting->found = arrived.match(waiting->wanted);
        if (waiting->found) return waiting->woken.notify_one();
    }
    arrived_.push_back(std::move(arrived));
}

std::unique_ptr<m::CMESSAGE> Inbox::take(const Wanted& wanted, std::chrono::milliseconds limit) {
    std::unique_lock guard(lock_);
    for (auto at = arrived_.begin(); at != arrived_.end(); ++at) {
        if (auto found = at->match(wanted)) {
            arrived_.erase(at);
            return found;
        }
    }
    Waiting waiting{wanted};
    const auto place = waiting_.insert(waiting_.end(), &waiting);
    waiting.woken.wait_for(guard, limit, [&] { return waiting.found != nullptr; });
    waiting_.erase(place);
    return std::move(waiting.found);
}

std::string Inbox::left_over() {
    const std::scoped_lock guard(lock_);
    std::string names;
    for (const Arrived& arrived : arrived_) names.append(" ").append(messages::External_Name(*arrived.message));
    return names;
}

} // namespace stand_in
