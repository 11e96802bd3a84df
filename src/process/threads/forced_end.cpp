#include "process/threads/forced_end.h"

#include <atomic>
#include <cstdint>
#include <limits>
#include <thread>

#include "platform/process_figures.h"
#include "platform/thread.h"

namespace gptask {

namespace {

// The order for the thread: wait, stop, or a number that is not negative. In the last case, the thread ends the process after
// this number of nanoseconds.
constexpr std::int64_t waiting = -1;
constexpr std::int64_t stop = -2;
constexpr std::int64_t no_thread = -3;
constinit std::atomic<std::int64_t> order = no_thread;

// This object is never destroyed, because the thread can run longer than everything else.
platform::Thread& thread() {
    static auto& own = *new platform::Thread;
    return own;
}

void body() {
    order.wait(waiting);
    const std::int64_t delay = order;
    if (delay == stop) return;
    std::this_thread::sleep_for(std::chrono::nanoseconds(delay));
    platform::end_process(2);
}

// Gives an order to the thread. Returns false if there is no thread. Only the first order is executed: if the end of the
// process has already been requested, this function never returns.
bool give(std::int64_t wanted) {
    std::int64_t before = waiting;
    if (order.compare_exchange_strong(before, wanted)) {
        order.notify_all();
        return true;
    }
    if (before == no_thread || before == stop) return false;
    while (true) std::this_thread::sleep_for(std::chrono::hours(1));
}

} // namespace

void Start() {
    if (order != no_thread) return;
    order = waiting;
    try {
        thread() = platform::Thread("gptask", 64'000, &body);
    } catch (...) {
        order = no_thread;
        throw;
    }
}

void Request(std::chrono::nanoseconds delay) { give(std::max<std::int64_t>(delay.count(), 0)); }

void Stop() {
    if (!give(stop)) return;
    thread().join();
    order = no_thread;
}

} // namespace gptask
