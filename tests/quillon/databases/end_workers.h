// Ends worker threads, which would otherwise wait for their time to be over.
#pragma once

#include <memory>
#include <thread>
#include <utility>
#include <vector>

#include "quillon/state/worker_record.h"

// Nobody else may hold the record. An independent connection ends only with `CLOSE=0`.
inline void end_worker(std::shared_ptr<utility::TCONDETAIL> worker) {
    if (!worker->is_independent()) {
        utility::TDBDEFINITION off = *worker->database->definition.get();
        off.parameters.OFF = true;
        worker->database->definition.set(std::move(off));
    }
    worker->MsgQueue.Close();
    const std::weak_ptr<utility::TCONDETAIL> record = std::exchange(worker, nullptr);
    while (!record.expired()) std::this_thread::yield();
}

// All that a database has.
inline void end_workers(utility::TDBDETAIL& database) {
    std::vector<std::shared_ptr<utility::TCONDETAIL>> workers;
    {
        const synchro::Guard guard(database.lock);
        database.connects.Iterate([&](const utility::CLOGCONNECT& element) { workers.push_back(element.Det); });
    }
    for (auto& worker : workers) end_worker(std::move(worker));
}
