#include "platform/event.h"

#include <gtest/gtest.h>

#include <memory>
#include <vector>

#include "platform/thread.h"

using namespace std::chrono_literals;
using platform::Event;
using platform::EventReset;
using platform::EventState;
using platform::Thread;
using platform::WaitResult;

TEST(Event, IsTakenByOneWaitOrStaysUntilItIsReset) {
    Event automatic(EventState::SIGNALLED, EventReset::AUTOMATIC);
    EXPECT_EQ(automatic.wait(0ms), WaitResult::SIGNALLED);
    EXPECT_EQ(automatic.wait(0ms), WaitResult::TIMED_OUT);

    Event manual(EventState::NOT_SIGNALLED, EventReset::MANUAL);
    EXPECT_EQ(manual.wait(0ms), WaitResult::TIMED_OUT);
    manual.set();
    EXPECT_EQ(manual.wait(std::nullopt), WaitResult::SIGNALLED);
    EXPECT_EQ(manual.wait(0ms), WaitResult::SIGNALLED);
    manual.reset();
    EXPECT_EQ(manual.wait(0ms), WaitResult::TIMED_OUT);
}

TEST(Event, TimesOutAfterItsTime) {
    Event event(EventState::NOT_SIGNALLED, EventReset::AUTOMATIC);
    const auto start = std::chrono::steady_clock::now();
    EXPECT_EQ(event.wait(30ms), WaitResult::TIMED_OUT);
    EXPECT_GE(std::chrono::steady_clock::now() - start, 30ms);
}

TEST(Event, WakesEverySleeperOrOneForEachSignal) {
    constexpr int sleepers = 4;
    for (const EventReset reset : {EventReset::MANUAL, EventReset::AUTOMATIC}) {
        Event event(EventState::NOT_SIGNALLED, reset), woken(EventState::NOT_SIGNALLED, EventReset::AUTOMATIC),
            quiet(EventState::NOT_SIGNALLED, EventReset::AUTOMATIC);
        std::atomic<int> count = 0;
        std::vector<Thread> threads;
        for (int i = 0; i < sleepers; ++i) {
            threads.emplace_back("sleeper", 0, [&] {
                quiet.wait(1ms); // so that the next wait begins to sleep at once
                EXPECT_EQ(event.wait(std::nullopt), WaitResult::SIGNALLED);
                ++count;
                woken.set();
            });
        }
        while (count < sleepers) {
            event.set();
            woken.wait(1ms);
        }
        for (Thread& thread : threads) thread.join();
    }
}

// The thread that waits destroys the event while the call that has woken it is still running.
TEST(Event, MayEndAsSoonAsItsWaitReturns) {
    Event handed_over(EventState::NOT_SIGNALLED, EventReset::AUTOMATIC);
    std::atomic<Event*> current = nullptr;
    Thread setter("setter", 0, [&] {
        for (int i = 0; i < 5000; ++i) {
            handed_over.wait(std::nullopt);
            current.load()->set();
        }
    });
    for (int i = 0; i < 5000; ++i) {
        auto event = std::make_unique<Event>(EventState::NOT_SIGNALLED, EventReset::AUTOMATIC);
        current = event.get();
        handed_over.set();
        event->wait(std::nullopt);
    }
    setter.join();
}
