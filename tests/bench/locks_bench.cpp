// Measures the time for a trace line that is switched off, for a lock, for a queue, and for passing work to another thread.
#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdio>
#include <mutex>
#include <vector>

#include "platform/process_figures.h"
#include "platform/thread.h"
#include "process/diagnostics/debug_categories.h"
#include "process/locks/work_queue.h"

using Clock = std::chrono::steady_clock;
using platform::Thread;

namespace {

double nanoseconds_each(int count, auto&& call) {
    const auto start = Clock::now();
    for (int i = 0; i < count; ++i) call();
    return std::chrono::duration<double, std::nano>(Clock::now() - start).count() / count;
}

// Measures processor time, so that other programs on the computer do not affect the result.
void is_on(int thread_count) {
    constexpr int count = 100'000'000;
    const std::int32_t category = debuginfo::Register("BENCH");
    std::atomic<std::int64_t> microseconds = 0;
    std::vector<Thread> threads;
    for (int i = 0; i < thread_count; ++i) {
        threads.emplace_back("tracer", 0, [&] {
            int lines = 0;
            for (int n = 0; n < count; ++n) {
                if (debuginfo::Is_On(category)) ++lines;
                asm volatile("" : : "r"(lines) : "memory"); // makes the compiler repeat the check each time
            }
            microseconds += platform::thread_cpu_times().user;
        });
    }
    for (Thread& thread : threads) thread.join();
    std::printf("Is_On, %d threads: %.2f ns\n", thread_count, 1e3 * static_cast<double>(microseconds) / count / thread_count);
}

void enter_and_leave() {
    constexpr int count = 50'000'000;
    std::recursive_mutex bare;
    synchro::TCRITICALSECTION lock(synchro::LockPlace::none);
    const double bare_time = nanoseconds_each(count, [&] { const std::lock_guard guard(bare); });
    const double time = nanoseconds_each(count, [&] { const synchro::Guard guard(lock); });
    std::printf("Enter and Leave: %.1f ns, std::recursive_mutex: %.1f ns\n", time, bare_time);
}

void through_a_queue() {
    constexpr int count = 5'000'000;
    semqueue::TSEMQUEUE<int> queue;
    Thread producer("producer", 0, [&] {
        for (int i = 0; i < count; ++i) {
            auto element = std::make_unique<int>(i);
            if (!queue.Put(element)) return;
        }
    });
    int taken = 0;
    const auto start = Clock::now();
    while (taken < count) {
        if (queue.Get(-1)) ++taken;
    }
    const double seconds = std::chrono::duration<double>(Clock::now() - start).count();
    producer.join();
    std::printf("Put and Get between two threads: %.1f million elements a second\n", count / seconds / 1e6);
}

// Measures how long a request takes to pass through five threads, when a new request comes after each `distance`.
void through_five_threads(std::chrono::microseconds distance) {
    constexpr std::size_t stations = 5, count = 20'000;
    using Queue = semqueue::TSEMQUEUE<Clock::time_point>;
    std::vector<Queue> queues(stations);
    std::vector<double> times;
    std::vector<Thread> threads;
    for (std::size_t i = 0; i < stations; ++i) {
        threads.emplace_back("station", 0, [&, i] {
            for (std::size_t taken = 0; taken < count;) {
                auto request = queues[i].Get(-1);
                if (!request) continue;
                ++taken;
                if (i + 1 == stations) {
                    times.push_back(std::chrono::duration<double, std::micro>(Clock::now() - *request).count());
                } else if (!queues[i + 1].Put(request)) {
                    return;
                }
            }
        });
    }
    auto next = Clock::now();
    for (std::size_t i = 0; i < count; ++i) {
        next += distance;
        while (Clock::now() < next) {
        }
        auto request = std::make_unique<Clock::time_point>(Clock::now());
        if (!queues.front().Put(request)) return;
    }
    for (Thread& thread : threads) thread.join();
    std::ranges::nth_element(times, times.begin() + count / 2);
    std::printf("Through five threads, a request every %d us: %.1f us (median)\n", static_cast<int>(distance.count()),
                times[count / 2]);
}

} // namespace

int main() {
    is_on(1);
    is_on(8);
    enter_and_leave();
    through_a_queue();
    for (const int distance : {15, 50, 200}) through_five_threads(std::chrono::microseconds(distance));
}
