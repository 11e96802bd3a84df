// The queue through which a thread gets its work from others.
//
//     semqueue::TSEMQUEUE<TMSGQUEUEEL> queue;
//     if (!queue.Put(request)) refuse(*request);          // any thread
//     while (queue.Id() != 0) {
//         if (auto request = queue.Get(1000)) execute(*request);
//     }
//
// Elements belong to the queue from `Put` to `Get`. They wait in priority levels, first come, first served; level 1 is served
// first. Any number of threads may put and take at once.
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

    // False when the queue is closed: the element stays with the caller, who owes its sender an answer. `Put` appends to the
    // last level, `Put_Front` goes before everything else. A level that the queue does not have is a range error.
    [[nodiscard]] bool Put(Pointer& element) { return insert(levels_.size(), element, false); }
    [[nodiscard]] bool Put_Level(std::int32_t level, Pointer& element) {
        return insert(checked::to<std::size_t>(level), element, false);
    }
    [[nodiscard]] bool Put_Front(Pointer& element) { return insert(1, element, true); }

    // `Put` in two steps, for a caller who holds a lock that others need: waking a thread takes far longer than the rest. It
    // calls `wake` when it has left that lock.
    [[nodiscard]] bool put_silently(Pointer& element) { return add(levels_.size(), element, false) > 0; }
    void wake() {
        if (Length() > 0) synchro::Set_Event(event_);
    }

    // Waits so many milliseconds for an element; 0 does not wait, -1 has no limit. Null when the time is over, and when the
    // queue is closed: its `Id` is 0 then.
    Pointer Get(std::int32_t timeout) {
        const auto begin = std::chrono::steady_clock::now();
        for (std::int32_t left = timeout;; left = rest_of(timeout, begin)) {
            if (left != 0 && synchro::Wait_Event(event_, left) == synchro::WaitResult::TIMED_OUT) return nullptr;
            const synchro::Guard guard(lock_);
            if (count_ > 0) return take();
            if (id_ == 0) synchro::Set_Event(event_); // for the next one who waits
            if (id_ == 0 || left == 0) return nullptr;
            // Another thread was quicker.
        }
    }

    // From now on the queue refuses every element, and nobody waits for one. What still waited goes back to the caller.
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
    // Different for every queue of the process, and 0 for a closed one.
    std::int32_t Id() const {
        const synchro::Guard guard(lock_);
        return id_;
    }
    // Signalled while elements wait.
    const synchro::TEVSEM& Event() const { return event_; }

private:
    static std::int32_t rest_of(std::int32_t timeout, std::chrono::steady_clock::time_point begin) {
        using std::chrono::milliseconds;
        if (timeout < 0) return timeout;
        const auto past = std::chrono::duration_cast<milliseconds>(std::chrono::steady_clock::now() - begin);
        return static_cast<std::int32_t>(std::max<std::int64_t>(timeout - past.count(), 0));
    }

    bool insert(std::size_t level, Pointer& element, bool front) {
        const std::int32_t count = add(level, element, front);
        // Not under the lock, which the woken thread needs at once.
        if (count == 1) synchro::Set_Event(event_);
        return count > 0;
    }

    // The number of elements that wait now; 0 when the queue is closed.
    std::int32_t add(std::size_t level, Pointer& element, bool front) {
        if (level < 1 || level > levels_.size()) checked::fail("no such level");
        const synchro::Guard guard(lock_);
        if (id_ == 0) return 0;
        const std::int32_t count = checked::add(count_, 1);
        auto& waiting = levels_[level - 1];
        if (front) {
            waiting.push_front(std::move(element));
        } else {
            waiting.push_back(std::move(element));
        }
        return count_ = count;
    }

    // The next element of a queue that is not empty. The event then says whether there are more.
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
