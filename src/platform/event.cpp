#include "platform/event.h"

#include <cerrno>
#include <climits>
#include <cstdio>
#include <ctime>

#include <fcntl.h>
#include <linux/futex.h>
#include <sys/syscall.h>
#include <unistd.h>

#include "platform/clock.h"
#include "platform/deadline.h"
#include "platform/descriptor.h"
#include "platform/process_figures.h"

namespace platform {

namespace {

constexpr std::uint32_t signalled = 1;
constexpr std::uint32_t one_sleeper = 2;

// Returns the number of threads on the whole computer that are running or ready to run. The threads of other processes count
// too, because polling would also take processor time from them.
int running_threads() {
    const Descriptor file(::open("/proc/loadavg", O_RDONLY | O_CLOEXEC));
    char text[128] = {}; // for example "0.20 0.18 0.12 1/80 11206"
    int running = 0;
    const bool is_read = file && ::read(file.number(), text, sizeof text - 1) > 0;
    return is_read && std::sscanf(text, "%*s %*s %*s %d", &running) == 1 ? running : INT_MAX;
}

// Whether the next wait of the calling thread polls before it sleeps. False after a wait that has timed out.
thread_local bool looks = true;

// Sleeps while `word` has this value. Returns False when the time is over. Does not use FUTEX_PRIVATE_FLAG, because an event
// may be placed in memory that several processes share.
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
    // Reading the load takes some microseconds. Therefore, one thread reads it for all others, at most every 10 ms.
    constexpr std::int64_t interval = 10'000'000;
    static std::atomic<std::int64_t> next_reading = 0;
    static std::atomic<bool> processor_free = false;
    const std::int64_t now = steady_clock();
    std::int64_t due = next_reading.load(std::memory_order_relaxed);
    if (now >= due && next_reading.compare_exchange_strong(due, now + interval)) {
        processor_free = running_threads() < usable_processors();
    }
    return processor_free.load(std::memory_order_relaxed);
}

Event::Event(EventState initial, EventReset reset) : word_(initial == EventState::SIGNALLED ? signalled : 0), reset_(reset) {}

void Event::set() {
    const int most = reset_ == EventReset::MANUAL ? INT_MAX : 1;
    const std::uint32_t before = word_.fetch_or(signalled, std::memory_order_acq_rel);
    // From here on, a woken thread may already have destroyed the event. Only its address is used, to find the sleeping
    // threads.
    if ((before & signalled) != 0 || before < one_sleeper) return;
    syscall(SYS_futex, &word_, FUTEX_WAKE, most);
}

void Event::reset() {
    if ((word_.load(std::memory_order_acquire) & signalled) != 0) word_.fetch_and(~signalled, std::memory_order_acq_rel);
}

WaitResult Event::wait(std::optional<std::chrono::milliseconds> timeout) {
    bool taken = take();
    if (!taken && timeout != std::chrono::milliseconds(0)) {
        Deadline deadline;
        if (timeout) deadline = std::chrono::steady_clock::now() + *timeout;
        taken = (looks && look_for([this] { return take(); })) || sleep(deadline);
    }
    looks = taken;
    return taken ? WaitResult::SIGNALLED : WaitResult::TIMED_OUT;
}

bool Event::take() {
    if ((word_.load(std::memory_order_acquire) & signalled) == 0) return false;
    return reset_ == EventReset::MANUAL || (word_.fetch_and(~signalled, std::memory_order_acq_rel) & signalled) != 0;
}

bool Event::sleep(const Deadline& deadline) {
    word_.fetch_add(one_sleeper, std::memory_order_acq_rel);
    bool taken = take();
    for (bool in_time = true; !taken && in_time; taken = take()) {
        const std::uint32_t word = word_.load(std::memory_order_acquire);
        if ((word & signalled) == 0) in_time = futex_wait(word_, word, deadline);
    }
    word_.fetch_sub(one_sleeper, std::memory_order_acq_rel);
    return taken;
}

} // namespace platform
