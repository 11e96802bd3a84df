#include "streams/core/thread_pools.h"

#include <gtest/gtest.h>

#include <future>

namespace {

struct Job final : workertask::TJOB {
    std::promise<void> done;
    void Execute() override { done.set_value(); }
};

} // namespace

TEST(TaskpoolPools, AreMadeOnceUntilTheyAreFreed) {
    EXPECT_EQ(taskpool_pools::Small_Stack(), nullptr);
    taskpool_pools::Create_Pools();
    const auto small = taskpool_pools::Small_Stack();
    const auto big = taskpool_pools::Big_Stack();
    EXPECT_NE(small, big);
    taskpool_pools::Create_Pools();
    EXPECT_EQ(taskpool_pools::Small_Stack(), small);
    for (const auto& pool : {small, big}) {
        auto job = std::make_unique<Job>();
        auto done = job->done.get_future();
        workertask::Run_Job(workertask::Get_Task(pool), std::move(job));
        done.wait();
    }
    taskpool_pools::Free_Pools();
    taskpool_pools::Create_Pools();
    EXPECT_NE(taskpool_pools::Small_Stack(), small);
}
