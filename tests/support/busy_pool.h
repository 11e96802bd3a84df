// Keeps as many threads of the small pool busy as connections of other processes may use.
#pragma once

#include <array>
#include <utility>

#include "streams/core/thread_pools.h"

class BusyPool {
public:
    BusyPool() {
        for (workertask::Task_Record& task : tasks_) task = workertask::Get_Task(taskpool_pools::Small_Stack());
    }
    ~BusyPool() {
        for (workertask::Task_Record& task : tasks_) workertask::Return_Task(std::move(task));
    }
    BusyPool(const BusyPool&) = delete;
    BusyPool& operator=(const BusyPool&) = delete;

private:
    std::array<workertask::Task_Record, 500> tasks_;
};
