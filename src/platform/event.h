// An event wakes the threads that wait for it. An event with manual reset wakes all of them until it is reset. An event with
// automatic reset wakes one thread for each signal.
//
// An event only tells that there may be work, not how much. Several signals count as one if they come before the woken thread
// runs. A signal can also get lost when a thread resets the event at the same time. Therefore, after every wait, a thread must
// check the condition that it waits for, and only waiting threads may reset an event.
//
// All queues of the process use these events, so their speed is decided here. Waking a sleeping thread takes longer than most
// steps of a request. Therefore, a thread that has just had work first polls the event for about 100 µs, and yields its
// processor between the checks. It sleeps without polling if its last wait ended with a timeout, or if all processors of the
// computer are busy.
#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>
#include <optional>
#include <thread>

namespace platform {

enum class EventState : std::uint8_t { SIGNALLED, NOT_SIGNALLED };
// Whether the event is reset automatically when a wait takes its signal.
enum class EventReset : std::uint8_t { AUTOMATIC, MANUAL };
enum class WaitResult : std::uint8_t { SIGNALLED, TIMED_OUT };

class Event {
public:
    Event(EventState initial, EventReset reset);
    Event(const Event&) = delete;
    Event& operator=(const Event&) = delete;

    // `set` does not access the event any more once a waiting thread can return. Therefore, that thread may destroy the event
    // at once, even if the call of `set` has not returned yet. Everything that a thread wrote before `set` is visible to the
    // thread that this call wakes.
    void set();
    void reset();
    // Without a timeout, the call waits for ever.
    WaitResult wait(std::optional<std::chrono::milliseconds> timeout);

private:
    bool take();
    bool sleep(const std::optional<std::chrono::steady_clock::time_point>& deadline);

    // The lowest bit says whether the event is signalled. The other bits count the sleeping threads. Both are in one word, so
    // that `set` can change and read them in one atomic step, and need not access the event again.
    std::atomic<std::uint32_t> word_;
    const EventReset reset_;
};

// Whether a waiting thread may poll instead of sleeping: True while the computer has a free processor.
bool may_look();

constexpr std::chrono::microseconds look_time{100};

// Polls until `is_done` returns True or the time is over. Between the polls, the thread yields its processor, because the
// scheduler often puts a woken thread on the processor of the thread that woke it. Without the yield, the woken thread would
// have to wait until the polling ends.
void yield_until(auto&& is_done, std::chrono::microseconds time = look_time) {
    const auto end = std::chrono::steady_clock::now() + time;
    while (!is_done() && std::chrono::steady_clock::now() < end) std::this_thread::yield();
}

// Polls like `yield_until`, but only while `may_look` returns True. Returns False when `has_come` has not returned True.
bool look_for(auto&& has_come, std::chrono::microseconds time = look_time) {
    bool found = false;
    yield_until([&] { return !may_look() || (found = has_come()); }, time);
    return found;
}

} // namespace platform
