// The number of a database's connections, as the kernel shows it to operators.
#pragma once

#include <atomic>

#include "quillon/records/databases.h"

namespace utility {

// Sends the number. Empty until there is somebody who does.
inline std::atomic<void (*)(TDBDETAIL& database)> send_connection_count = nullptr;

// After every change of the number, with no lock held.
inline void Publish_Connection_Count(TDBDETAIL& database) {
    if (const auto send = send_connection_count.load()) send(database);
}

} // namespace utility
