#include "process/locks/work_queue.h"

#include <gtest/gtest.h>

#include <array>
#include <atomic>
#include <thread>
#include <vector>

#include "platform/thread.h"

using platform::Thread;

namespace {

struct Request {
    int producer = 0;
    int number = 0;
};
using Queue = semqueue::TSEMQUEUE<Request>;

std::unique_ptr<Request> request(int number, int producer = 0) { return std::make_unique<Request>(Request{producer, number}); }

std::vector<int> numbers(Queue& queue) {
    std::vector<int> taken;
    while (const auto element = queue.Get(0)) taken.push_back(element->number);
    return taken;
}

} // namespace

TEST(SemaphoreQueue, ServesLevelsInOrder) {
    Queue queue(2);
    for (const auto& [number, level] : {std::pair{1, 2}, {2, 2}, {3, 1}, {4, 1}}) {
        auto element = request(number);
        ASSERT_TRUE(level == 2 ? queue.Put(element) : queue.Put_Level(level, element));
        EXPECT_EQ(element, nullptr);
    }
    auto first = request(5);
    ASSERT_TRUE(queue.Put_Front(first));
    EXPECT_EQ(queue.Length(), 5);
    EXPECT_EQ(numbers(queue), (std::vector{5, 3, 4, 1, 2}));

    auto element = request(6);
    for (const int level : {0, 3, -1}) EXPECT_THROW(static_cast<void>(queue.Put_Level(level, element)), errors::RANGE_ERROR);
    EXPECT_NE(element, nullptr);
    EXPECT_EQ(queue.Length(), 0);
}

TEST(SemaphoreQueue, WaitsForAnElement) {
    Queue queue;
    const auto start = std::chrono::steady_clock::now();
    EXPECT_EQ(queue.Get(0), nullptr);
    EXPECT_EQ(queue.Get(30), nullptr);
    EXPECT_GE(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(30));
    Thread producer("producer", 0, [&] {
        for (int i = 1; i <= 2; ++i) {
            auto element = request(i);
            EXPECT_TRUE(queue.Put(element));
        }
    });
    for (int i = 1; i <= 2; ++i) EXPECT_EQ(queue.Get(-1)->number, i);
    producer.join();
}

TEST(SemaphoreQueue, IsWaitedForAsLongAsAskedWhateverOthersTake) {
    using namespace std::chrono;
    constexpr milliseconds limit(10);
    for (int round = 0; round < 20; ++round) {
        Queue queue;
        Thread taker("taker", 0, [&] {
            const auto start = steady_clock::now();
            const bool found = queue.Get(limit.count()) != nullptr;
            EXPECT_TRUE(found || steady_clock::now() - start >= limit);
        });
        auto element = request(round);
        ASSERT_TRUE(queue.Put(element));
        queue.Get(0);
        taker.join();
    }
}

TEST(SemaphoreQueue, HandsBackWhatWaitsWhenItCloses) {
    Queue queue;
    EXPECT_NE(queue.Id(), 0);
    Thread taker("taker", 0, [&] {
        while (queue.Id() != 0) EXPECT_EQ(queue.Get(-1), nullptr);
    });
    Thread other("taker", 0, [&] {
        while (queue.Id() != 0) EXPECT_EQ(queue.Get(-1), nullptr);
    });
    EXPECT_TRUE(queue.Close().empty());
    taker.join();
    other.join();

    Queue full;
    for (int i = 1; i <= 3; ++i) {
        auto element = request(i);
        ASSERT_TRUE(full.Put(element));
    }
    const auto rest = full.Close();
    ASSERT_EQ(rest.size(), 3u);
    EXPECT_EQ(rest[0]->number, 1);
    auto late = request(4);
    EXPECT_FALSE(full.Put(late));
    EXPECT_EQ(late->number, 4);
    EXPECT_EQ(full.Get(-1), nullptr);
    EXPECT_EQ(full.Length(), 0);
}

// Every element must be taken, returned or refused, and the elements of each producer must stay in order.
TEST(SemaphoreQueue, LosesNothingWhenItIsClosedInTheMiddle) {
    constexpr int producers = 8, takers = 4, each = 125'000;
    Queue queue;
    std::atomic<int> refused = 0, taken = 0;
    std::vector<Thread> threads;
    for (int producer = 0; producer < producers; ++producer) {
        threads.emplace_back("producer", 0, [&, producer] {
            for (int i = 0; i < each; ++i) {
                auto element = request(i, producer);
                if (!queue.Put(element)) ++refused;
            }
        });
    }
    for (int taker = 0; taker < takers; ++taker) {
        threads.emplace_back("taker", 0, [&] {
            std::array<int, producers> last;
            last.fill(-1);
            while (queue.Id() != 0) {
                const auto element = queue.Get(-1);
                if (!element) continue;
                EXPECT_GT(element->number, last[static_cast<std::size_t>(element->producer)]);
                last[static_cast<std::size_t>(element->producer)] = element->number;
                ++taken;
            }
        });
    }
    while (taken + queue.Length() < producers * each / 2) std::this_thread::yield();
    const auto rest = queue.Close();
    for (Thread& thread : threads) thread.join();
    EXPECT_EQ(taken + refused + static_cast<int>(rest.size()), producers * each);
    std::array<int, producers> last;
    last.fill(-1);
    for (const auto& element : rest) {
        EXPECT_GT(element->number, last[static_cast<std::size_t>(element->producer)]);
        last[static_cast<std::size_t>(element->producer)] = element->number;
    }
}
