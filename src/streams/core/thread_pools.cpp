#include "streams/core/thread_pools.h"

#include <string>
#include <utility>

#include "process/threads/pool_thread.h"

namespace taskpool_pools {

namespace {

class Factory final : public workertask::TTASKFACTORY {
public:
    Factory(const char* thread_name, std::int32_t stack_size) : thread_name_(thread_name), stack_size_(stack_size) {}
    std::unique_ptr<workertask::TTASKWRAPPER> Create_Task() override {
        return std::make_unique<workertask::PoolThread>(thread_name_, stack_size_);
    }
    std::int32_t Stack_Size() const override { return stack_size_; }

private:
    const char* const thread_name_;
    const std::int32_t stack_size_;
};

struct Pools {
    Factory small_factory{"ttask_stack_small", 64'000};
    Factory big_factory{"ttask_stack_big", 12'000'000};
    Pool small;
    Pool big;
};

// Never destroyed: threads still use the pools while the process ends.
Pools& pools() {
    static Pools& instance = *new Pools;
    return instance;
}

Pool create(Factory& factory, std::string name) {
    return workertask::Create_Pool(factory, workertask::Pool_Kind::PTDYNAMICUNBOUNDED, std::move(name));
}

} // namespace

void Create_Pools() {
    Pools& all = pools();
    if (all.small) return;
    all.small = create(all.small_factory, "Task:StackSmallDynamic");
    all.big = create(all.big_factory, "Task:StackBigDynamic");
}

void Free_Pools() {
    Pools& all = pools();
    for (Pool* const pool : {&all.small, &all.big}) {
        if (*pool) workertask::Shutdown_Pool(*pool);
        pool->reset();
    }
}

Pool Small_Stack() { return pools().small; }
Pool Big_Stack() { return pools().big; }

bool has_room_for_callers() {
    constexpr std::int64_t most_threads = 500;
    const Pool pool = Small_Stack();
    return pool && workertask::Running(pool) < most_threads;
}

} // namespace taskpool_pools
