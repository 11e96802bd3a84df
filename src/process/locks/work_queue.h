// A queue through which a thread receives work from other threads.
//
//     semqueue::TSEMQUEUE<Request> queue;
//     if (!queue.Put(request)) refuse(*request);          // any thread
//     while (queue.Id() != 0) {
//         if (auto request = queue.Get(1000)) execute(*request);
//     }
//
// The queue owns the elements from `Put` to `Get`. It has priority levels, and level 1 is served first. Within a level, the
// elements are served in the order in which they arrived. Any number of threads can call `Put` and `Get` at the same time.
#pragma once

#include <algorithm>
#include <chrono>
#include <cstddef>
#include <cstdint>
#include <deque>
#include <memory>
#include <utility>
#include <vector>

#include "base/checked.h"
#include "process/locks/locks.h"
#include "values/global/value_id.h"

namespace semqueue {

template <class Element>
class TSEMQUEUE {
public:
    using Pointer = std::unique_ptr<Element>;

    explicit TSEMQUEUE(std::int32_t levels = 1) : levels_(checked::to<std::size_t>(levels)) {
        synchro::Create_Event(event_, synchro::EventState::NOT_SIGNALLED, synchro::EventReset::AUTOMATIC);
    }

    // These return false if the queue is closed. The caller then keeps the element, and must send an answer to its sender.
    // `Put` appends to the last level, `Put_Front` inserts before all other elements. A level that does not exist throws a
    // range error.
    [[nodiscard]] bool Put(Pointer& element) { return insert(levels_.size(), element, false); }
    [[nodiscard]] bool Put_Level(std::int32_t level, Pointer& element) {
        return insert(checked::to<std::size_t>(level), element, false);
    }
    [[nodiscard]] bool Put_Front(Pointer& element) { return insert(1, element, true); }

    // Waits for an element, at most `timeout` milliseconds; 0 does not wait, -1 has no limit. Returns null after the timeout,
    // and also if the queue is closed. In that case `Id` is 0.
    Pointer Get(std::int32_t timeout) {
        const auto begin = std::chrono::steady_clock::now();
        for (std::int32_t left = timeout;; left = rest_of(timeout, begin)) {
            if (left != 0 && synchro::Wait_Event(event_, left) == synchro::WaitResult::TIMED_OUT) return nullptr;
            const synchro::Guard guard(lock_);
            if (count_ > 0) return take();
            if (id_ == 0) synchro::Set_Event(event_); // wakes the next waiting thread
            if (id_ == 0 || left == 0) return nullptr;
            // Another thread has taken the element.
        }
    }

    // Closes the queue: it then refuses all elements, and no thread waits for one any more. Returns the elements that were
    // still in the queue.
    std::vector<Pointer> Close() {
        const synchro::Guard guard(lock_);
        std::vector<Pointer> rest;
        rest.reserve(static_cast<std::size_t>(count_));
        while (count_ > 0) rest.push_back(take());
        id_ = 0;
        synchro::Set_Event(event_);
        return rest;
    }

    std::int32_t Length() const {
        const synchro::Guard guard(lock_);
        return count_;
    }
    // A number that is different for every queue of the process, or 0 if the queue is closed.
    std::int32_t Id() const {
        const synchro::Guard guard(lock_);
        return id_;
    }
    // This event is signalled while the queue contains elements.
    const synchro::TEVSEM& Event() const { return event_; }

private:
    static std::int32_t rest_of(std::int32_t timeout, std::chrono::steady_clock::time_point begin) {
        using std::chrono::milliseconds;
        if (timeout < 0) return timeout;
        const auto past = std::chrono::duration_cast<milliseconds>(std::chrono::steady_clock::now() - begin);
        return static_cast<std::int32_t>(std::max<std::int64_t>(timeout - past.count(), 0));
    }

    bool insert(std::size_t level, Pointer& element, bool front) {
        if (level < 1 || level > levels_.size()) checked::fail("no such level");
        bool is_first = false;
        {
            const synchro::Guard guard(lock_);
            if (id_ == 0) return false;
            count_ = checked::add(count_, 1);
            is_first = count_ == 1;
            auto& waiting = levels_[level - 1];
            if (front) {
                waiting.push_front(std::move(element));
            } else {
                waiting.push_back(std::move(element));
            }
        }
        // The lock is released first, because the woken thread needs it immediately.
        if (is_first) synchro::Set_Event(event_);
        return true;
    }

    // Returns the next element, and sets the event if there are more. The queue must not be empty.
    Pointer take() {
        auto level = levels_.begin();
        while (level->empty()) ++level;
        Pointer element = std::move(level->front());
        level->pop_front();
        --count_;
        if (count_ > 0) {
            synchro::Set_Event(event_);
        } else {
            synchro::Reset_Event(event_);
        }
        return element;
    }

    std::vector<std::deque<Pointer>> levels_;
    std::int32_t count_ = 0;
    std::int32_t id_ = global::Next_Unique_Number();
    mutable synchro::TCRITICALSECTION lock_{synchro::LockPlace::none};
    synchro::TEVSEM event_;
};

} // namespace semqueue
