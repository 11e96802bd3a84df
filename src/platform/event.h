// An event wakes the threads that wait for it: all of them until it is reset, or one for each signal.
//
// It says that there is something to look at, not how much: signals that come before the woken thread runs count as one, and a
// reset may overtake it. So waiting threads look at what they wait for after every wait, and only they reset.
//
// Every queue of the process hands its work over through such events, so the hand-over lives here: a thread that has just had
// work looks for more for about 100 µs before it sleeps, because waking a sleeper takes longer than most steps of a request.
// Between its looks it yields its processor. It sleeps at once when its last wait found nothing, and while every processor of
// the machine has something to do.
#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>
#include <optional>
#include <thread>

namespace platform {

enum class EventState : std::uint8_t { SIGNALLED, NOT_SIGNALLED };
// Whether the wait that takes a signal resets the event.
enum class EventReset : std::uint8_t { AUTOMATIC, MANUAL };
enum class WaitResult : std::uint8_t { SIGNALLED, TIMED_OUT };

class Event {
public:
    Event(EventState initial, EventReset reset);
    Event(const Event&) = delete;
    Event& operator=(const Event&) = delete;

    // A waiting thread may destroy the event as soon as its wait returns, even while the call that signalled it is still on its
    // way back. What a thread did before `set` is seen by the thread whose wait it ends.
    void set();
    void reset();
    // Without a time-out: waits for ever.
    WaitResult wait(std::optional<std::chrono::milliseconds> timeout);

private:
    bool take();
    bool sleep(const std::optional<std::chrono::steady_clock::time_point>& deadline);

    // The lowest bit says whether the event is signalled, the others count the sleeping threads. One word, so that `set`
    // changes and reads it in one step and touches the event no more.
    std::atomic<std::uint32_t> word_;
    const EventReset reset_;
};

// Whether a thread that waits for another one may use a processor meanwhile.
bool may_look();

constexpr std::chrono::microseconds look_time{100};

// Asks again and again, until the answer is True or about this time is over. Schedulers like to put a woken thread on the
// processor of the one that woke it. Without the yield it would wait there for the end of the look.
void yield_until(auto&& is_done, std::chrono::microseconds time = look_time) {
    const auto end = std::chrono::steady_clock::now() + time;
    while (!is_done() && std::chrono::steady_clock::now() < end) std::this_thread::yield();
}

// The same while `may_look` allows it. False when nothing has come.
bool look_for(auto&& has_come, std::chrono::microseconds time = look_time) {
    bool found = false;
    yield_until([&] { return !may_look() || (found = has_come()); }, time);
    return found;
}

} // namespace platform
