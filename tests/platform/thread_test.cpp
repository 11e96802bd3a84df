#include "platform/thread.h"

#include <gtest/gtest.h>

#include <stdexcept>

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
    EXPECT_NE(identity.substr(9), platform::thread_identity()); // the main thread has no name
    EXPECT_EQ(platform::thread_identity().size(), 8u);
}

TEST(ThreadDeathTest, WhatEscapesABodyEndsTheProcess) {
    testing::GTEST_FLAG(death_test_style) = "threadsafe";
    EXPECT_EXIT(Thread("worker", 0, [] { throw std::runtime_error("lost"); }).join(), testing::ExitedWithCode(2),
                "worker_[0-9A-F]{8}: std::runtime_error: lost");
}
