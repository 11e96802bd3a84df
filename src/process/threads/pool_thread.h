// The threads of the worker pools.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "process/threads/worker_pools.h"

namespace workertask {

class PoolThread final : public TTASKWRAPPER {
public:
    // Starts the thread, which then waits for its first job. Throws STORAGE_ERROR if the operating system cannot create a
    // thread. If a job throws, this is reported as a crash of the thread "TASKPool".
    PoolThread(std::string name, std::int32_t stack_size);
    ~PoolThread() override;

    void Assign(Task_Record task, std::unique_ptr<TJOB> job) override;

private:
    struct HandOver;
    std::shared_ptr<HandOver> hand_over_;
};

} // namespace workertask
