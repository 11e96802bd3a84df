#include "process/locks/signal.h"

#include <gtest/gtest.h>

#include <vector>

#include "platform/thread.h"

using synchro::WaitResult;

TEST(Signal, ASignalBeforeTheFirstWaitIsNotLost) {
    itsignal::TSIGNAL signal;
    itsignal::Create(signal);
    for (int i = 0; i < 3; ++i) {
        itsignal::Lock(signal);
        itsignal::Signal(signal);
    }
    itsignal::Lock(signal);
    EXPECT_EQ(itsignal::Wait_Timeout(signal, -1), WaitResult::SIGNALLED);
    EXPECT_EQ(itsignal::Wait_Timeout(signal, 0), WaitResult::TIMED_OUT); // the three signals counted as one
    itsignal::Unlock(signal);
    itsignal::Destroy(signal);
}

TEST(Signal, WakesTheReaderOfAFilledBuffer) {
    constexpr int writers = 3, count = 5000;
    itsignal::TSIGNAL signal;
    itsignal::Create(signal);
    int waiting = 0, taken = 0;
    std::vector<platform::Thread> threads;
    for (int i = 0; i < writers; ++i) {
        threads.emplace_back("writer", 0, [&] {
            for (int n = 0; n < count; ++n) {
                itsignal::Lock(signal);
                ++waiting;
                itsignal::Signal(signal);
            }
        });
    }
    itsignal::Lock(signal);
    while (taken < writers * count) {
        while (waiting == 0) itsignal::Wait(signal);
        taken += waiting;
        waiting = 0;
    }
    itsignal::Unlock(signal);
    for (platform::Thread& thread : threads) thread.join();
    EXPECT_EQ(taken, writers * count);
}
