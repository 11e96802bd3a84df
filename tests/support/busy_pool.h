// Keeps as many threads of the small pool busy as connections of other processes may use.
#pragma once

#include <utility>
#include <vector>

#include "streams/core/thread_pools.h"

class BusyPool {
public:
    BusyPool() {
        while (taskpool_pools::has_room_for_callers()) {
            tasks_.push_back(workertask::Get_Task(taskpool_pools::Small_Stack()));
        }
    }
    ~BusyPool() {
        for (workertask::Task_Record& task : tasks_) workertask::Return_Task(std::move(task));
    }
    BusyPool(const BusyPool&) = delete;
    BusyPool& operator=(const BusyPool&) = delete;

private:
    std::vector<workertask::Task_Record> tasks_;
};
