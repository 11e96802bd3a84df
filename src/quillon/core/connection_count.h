// The number of a database's connections, as the kernel shows it to operators.
#pragma once

#include <atomic>

#include "quillon/records/databases.h"

namespace utility {

// Sends it as the value of the database's object. Whichever threads do so at once, the last message is right. The independent
// connections have no object.
void Send_Connection_Count(TDBDETAIL& database);

// The program fills it with that at start.
inline std::atomic<void (*)(TDBDETAIL& database)> send_connection_count = nullptr;

// After every change of the number, with no lock held.
inline void Publish_Connection_Count(TDBDETAIL& database) {
    if (const auto send = send_connection_count.load()) send(database);
}

} // namespace utility
