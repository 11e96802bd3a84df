// Creates connections of a database, each with its worker thread.
#pragma once

#include <memory>

#include "messages/records/shared_records.h"
#include "quillon/state/databases.h"
#include "quillon/state/worker_record.h"
#include "quillon/worker/thread.h"

namespace utility {

// The connection that was chosen for a request, or the reason why there is none.
struct TCHOSENCONNECTION {
    std::shared_ptr<TCONDETAIL> con = {};                 // null: there is none
    mess32::TRESULTCODE result = mess32::TRESULTCODE::OK; // why there is none; an error in our own process has no code
    bool is_new = false;                                  // it was created for the request

    explicit operator bool() const { return con != nullptr; }
};

// Registers a connection and starts its thread. The function chooses the connection's number. `QLN_MAX_CONNECTIONS` if the
// database may not have more connections. The caller may hold the database's lock, and must publish the number of connections
// after that (`Send_Connection_Count`).
TCHOSENCONNECTION CreateNewTDB_Task(TNEWCONNECTION connection, FirstConnect first_connect);

// Opens the permanent connections, unless the database is switched off, and publishes their number. A connection that cannot be
// made is left out.
void PreConnect(const std::shared_ptr<TDBDETAIL>& database);

} // namespace utility
