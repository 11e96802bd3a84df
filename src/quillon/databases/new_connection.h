// New connections of a database, each with its worker thread.
#pragma once

#include <memory>

#include "messages/records/shared_records.h"
#include "quillon/state/databases.h"
#include "quillon/state/worker_record.h"
#include "quillon/worker/thread.h"

namespace utility {

// What a request gets of its database.
struct TCHOSENCONNECTION {
    std::shared_ptr<TCONDETAIL> worker = {};              // null: there is none
    mess32::TRESULTCODE result = mess32::TRESULTCODE::OK; // why there is none; an error in our own process has no code

    explicit operator bool() const { return worker != nullptr; }
};

// Registers a connection and starts its thread; its number is found here. `QLN_MAX_CONNECTIONS` when the database may have no
// more. Who calls it may hold the database's lock, and publishes the number of connections after that.
TCHOSENCONNECTION CreateNewTDB_Task(TNEWCONNECTION connection, FirstConnect first_connect);

// Opens the permanent connections, unless the database is switched off, and publishes their number. A connection that cannot be
// made is left out.
void PreConnect(const std::shared_ptr<TDBDETAIL>& database);

} // namespace utility
