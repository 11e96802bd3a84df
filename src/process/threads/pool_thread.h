// The threads of the worker pools.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "process/threads/worker_pools.h"

namespace workertask {

class PoolThread final : public TTASKWRAPPER {
public:
    // Starts the thread, which waits for its first job. STORAGE_ERROR when the system has no more threads. What escapes a job
    // is reported as a crash of the thread "TASKPool".
    PoolThread(std::string name, std::int32_t stack_size);
    ~PoolThread() override;

    void Assign(Task_Record task, std::unique_ptr<TJOB> job) override;

private:
    struct HandOver;
    std::shared_ptr<HandOver> hand_over_;
};

} // namespace workertask
