#include "platform/event.h"

#include <cerrno>
#include <climits>
#include <ctime>

#include <linux/futex.h>
#include <sched.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace platform {

namespace {

constexpr std::uint32_t signalled = 1;
constexpr std::uint32_t one_sleeper = 2;
constexpr std::chrono::microseconds look_time{20};

using Deadline = std::optional<std::chrono::steady_clock::time_point>;

int processors() {
    static const int count = [] {
        cpu_set_t allowed;
        return sched_getaffinity(0, sizeof allowed, &allowed) == 0 ? CPU_COUNT(&allowed) : 1;
    }();
    return count;
}

// The threads that use events and do not sleep in one. Threads that never wait for an event mostly wait for something else.
std::atomic<int> awake = 0;

struct Waiter {
    Waiter() { ++awake; }
    ~Waiter() { --awake; }
    bool had_work = true;
};
thread_local Waiter waiter;

// Sleeps while the word has this value; False when the time is over. Events may come to lie in memory that processes share, so
// the system is not told that the word is private.
bool futex_wait(const std::atomic<std::uint32_t>& word, std::uint32_t value, const Deadline& deadline) {
    timespec until{};
    if (deadline) {
        const std::chrono::nanoseconds time = deadline->time_since_epoch();
        until.tv_sec = time / std::chrono::seconds(1);
        until.tv_nsec = time % std::chrono::seconds(1) / std::chrono::nanoseconds(1);
    }
    const long result =
        syscall(SYS_futex, &word, FUTEX_WAIT_BITSET, value, deadline ? &until : nullptr, nullptr, FUTEX_BITSET_MATCH_ANY);
    return result == 0 || errno != ETIMEDOUT;
}

} // namespace

bool may_look() {
    return awake.load(std::memory_order_relaxed) < processors();
}

Event::Event(EventState initial, EventReset reset) : word_(initial == EventState::SIGNALLED ? signalled : 0), reset_(reset) {}

void Event::set() {
    const int woken = reset_ == EventReset::MANUAL ? INT_MAX : 1;
    const std::uint32_t before = word_.fetch_or(signalled, std::memory_order_acq_rel);
    // From here on the event may be gone: its address serves only to find the sleepers.
    if ((before & signalled) != 0 || before < one_sleeper) return;
    syscall(SYS_futex, &word_, FUTEX_WAKE, woken);
}

void Event::reset() {
    word_.fetch_and(~signalled, std::memory_order_acq_rel);
}

WaitResult Event::wait(std::optional<std::chrono::milliseconds> timeout) {
    bool taken = take();
    if (!taken && timeout != std::chrono::milliseconds(0)) {
        Deadline deadline;
        if (timeout) deadline = std::chrono::steady_clock::now() + *timeout;
        taken = (waiter.had_work && look()) || sleep(deadline);
    }
    waiter.had_work = taken;
    return taken ? WaitResult::SIGNALLED : WaitResult::TIMED_OUT;
}

bool Event::take() {
    if ((word_.load(std::memory_order_acquire) & signalled) == 0) return false;
    return reset_ == EventReset::MANUAL || (word_.fetch_and(~signalled, std::memory_order_acq_rel) & signalled) != 0;
}

bool Event::look() {
    const auto end = std::chrono::steady_clock::now() + look_time;
    while (may_look()) {
        for (int tries = 0; tries < 10; ++tries) {
            if (take()) return true;
            __builtin_ia32_pause();
        }
        if (std::chrono::steady_clock::now() >= end) break;
    }
    return false;
}

bool Event::sleep(const Deadline& deadline) {
    --awake;
    word_.fetch_add(one_sleeper, std::memory_order_acq_rel);
    bool taken = take();
    for (bool in_time = true; !taken && in_time; taken = take()) {
        const std::uint32_t word = word_.load(std::memory_order_acquire);
        if ((word & signalled) == 0) in_time = futex_wait(word_, word, deadline);
    }
    word_.fetch_sub(one_sleeper, std::memory_order_acq_rel);
    ++awake;
    return taken;
}

} // namespace platform
