// Ends worker threads, which would otherwise go on until their idle time is over.
#pragma once

#include <memory>
#include <thread>
#include <utility>
#include <vector>

#include "quillon/state/worker_record.h"

// The caller must have the only other reference to the record. An independent connection must not have open handles.
inline void end_worker(std::shared_ptr<utility::TCONDETAIL> con) {
    if (!con->is_independent()) {
        utility::TDBDEFINITION off = *con->database->definition.get();
        off.parameters.OFF = true;
        con->database->definition.set(std::move(off));
    }
    Connect_Ending(*con);
    con->queue.wake();
    const std::weak_ptr<utility::TCONDETAIL> weak_con = std::exchange(con, nullptr);
    while (!weak_con.expired()) std::this_thread::yield();
}

// Ends all workers of a database.
inline void end_workers(utility::TDBDETAIL& database) {
    std::vector<std::shared_ptr<utility::TCONDETAIL>> connections;
    {
        const synchro::Guard guard(database.lock);
        database.connects.Iterate([&](const utility::CLOGCONNECT& element) { connections.push_back(element.Det); });
    }
    for (auto& con : connections) end_worker(std::move(con));
}
