#include "platform/thread.h"

#include <gtest/gtest.h>

#include <stdexcept>

#include <sys/resource.h>

#include "platform/process_figures.h"

using platform::Thread;

TEST(Thread, HasItsNameAndDigits) {
    std::string identity, again;
    Thread thread("tdb_task", 0, [&] {
        identity = platform::thread_identity();
        again = platform::thread_identity();
    });
    thread.join();
    EXPECT_FALSE(thread.joinable());
    EXPECT_EQ(identity, again);
    ASSERT_EQ(identity.size(), 17u);
    EXPECT_EQ(identity.substr(0, 9), "tdb_task_");
    EXPECT_NE(identity.substr(9), platform::thread_identity()); // on the main thread, which has no name
    EXPECT_EQ(platform::thread_identity().size(), 8u);
}

TEST(Thread, BeginsWithoutTheChangedPriorityOfItsMaker) {
    const int usual = getpriority(PRIO_PROCESS, 0);
    int raised = 0, started = 0, afterwards = 0;
    bool may_raise = false;
    Thread("maker", 0, [&] {
        may_raise = platform::set_thread_priority(platform::Priority::high);
        raised = getpriority(PRIO_PROCESS, 0);
        Thread("worker", 0, [&] { started = getpriority(PRIO_PROCESS, 0); }).join();
        platform::set_thread_priority(platform::Priority::normal);
        afterwards = getpriority(PRIO_PROCESS, 0);
    }).join();
    if (!may_raise) GTEST_SKIP() << "this user may not raise a priority";
    EXPECT_EQ(raised, -10);
    EXPECT_EQ(started, usual);
    EXPECT_EQ(afterwards, usual);
}

TEST(ThreadDeathTest, WhatEscapesABodyEndsTheProcess) {
    testing::GTEST_FLAG(death_test_style) = "threadsafe";
    EXPECT_EXIT(Thread("worker", 0, [] { throw std::runtime_error("lost"); }).join(), testing::ExitedWithCode(2),
                "worker_[0-9A-F]{8}: std::runtime_error: lost");
}
