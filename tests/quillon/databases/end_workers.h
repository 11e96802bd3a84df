// Ends the worker threads of a database, which would otherwise wait for their time to be over.
#pragma once

#include <memory>
#include <thread>
#include <utility>
#include <vector>

#include "quillon/records/worker_record.h"

inline void end_workers(utility::TDBDETAIL& database) {
    std::vector<std::weak_ptr<utility::TCONDETAIL>> records;
    {
        utility::TDBDEFINITION off = *database.definition.get();
        off.parameters.OFF = true;
        database.definition.set(std::move(off));
        const synchro::Guard guard(database.lock);
        database.connects.Iterate([&](const utility::CLOGCONNECT& element) {
            records.push_back(element.Det);
            element.Det->MsgQueue.Close();
        });
    }
    for (const auto& record : records) {
        while (!record.expired()) std::this_thread::yield();
    }
}
