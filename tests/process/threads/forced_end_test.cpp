#include "process/threads/forced_end.h"

#include <gtest/gtest.h>

#include <future>
#include <mutex>
#include <thread>

#include "platform/process_figures.h"

using namespace std::chrono_literals;

TEST(SafetermDeathTest, EndsAProcessThatHangs) {
    testing::GTEST_FLAG(death_test_style) = "threadsafe";
    const auto start = std::chrono::steady_clock::now();
    EXPECT_EXIT(
        {
            gptask::Start();
            std::mutex lock;
            std::promise<void> is_held;
            std::thread holder([&] {
                const std::scoped_lock held(lock);
                is_held.set_value();
                gptask::Request(300ms);
                std::thread([] {
                    gptask::Request(1ms);
                    platform::end_process(3); // this second request has returned
                }).detach();
                std::this_thread::sleep_for(1h);
            });
            is_held.get_future().wait();
            const std::scoped_lock never(lock);
            platform::end_process(4);
        },
        testing::ExitedWithCode(2), "");
    EXPECT_GE(std::chrono::steady_clock::now() - start, 300ms);
}

TEST(Safeterm, DoesNothingWithoutItsThread) {
    gptask::Request(0ns);
    gptask::Stop();
    for (int i = 0; i < 2; ++i) {
        gptask::Start();
        gptask::Start();
        gptask::Stop();
        gptask::Request(0ns);
    }
}
