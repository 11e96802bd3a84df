// Chooses the connection of a database on which a request is executed.
//
// A database transaction has a connection of its own. All other work shares a pool of connections. Browsers have a separate
// pool if the database is defined with one. An idle connection is used again before a new one is created.
//
// Only the message-processing thread calls these functions. They never wait; waiting_line.h lets requests wait. The caller
// holds the lock of the database until it has put the request into the connection's queue. Otherwise, the connection could end
// before that. After that, it wakes the worker and, for a configured database, publishes the number of connections if there is
// a new one.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "quillon/databases/new_connection.h"

namespace utility {

enum class MayCreate : bool { no, yes };

// The connection of a database transaction, or one for a new transaction. `QLN_SEQUENCE_ERROR` for a transaction that is not
// open, and for an id below 1, which no transaction can have.
TCHOSENCONNECTION XGetMyConnect(const std::shared_ptr<TDBDETAIL>& database, std::int32_t dbTransId, MayCreate may_create,
                                const std::string& creation_text);

// A connection for work outside of transactions. For a browser, `browse_limit` is the number of connections that browsers may
// have; for all others it is 0.
TCHOSENCONNECTION Get_Free_Connection(const std::shared_ptr<TDBDETAIL>& database, std::int32_t browse_limit,
                                      const std::string& creation_text);

// A connection that a script has defined with its own connect string: an idle one with the same string, or a new one. It gets
// the id of the request, if that is free. `OTHER_ERROR` for a string that is too long.
TCHOSENCONNECTION Get_Independent_Connection(std::string_view connect_string, std::int32_t TransactId,
                                             const std::string& creation_text);

// Ends handles that clients have asked for and that are not open yet. `is_wanted` selects the requests that are to open them,
// and runs under a database's lock. Requests that still wait in the queue of a connection are refused, except for those with
// the id 0, by which no client can give up a request. All others open their handle, which is `Doomed` from the beginning. For
// each handle that this function returns, the caller must queue the closing. Look for open handles after this call, because an
// opening may just have finished.
struct TENDEDOPENING {
    std::shared_ptr<TCONDETAIL> con;
    std::int32_t id = 0;
};
std::vector<TENDEDOPENING> End_Openings(const std::function<bool(const TMSGQUEUEEL&)>& is_wanted);

} // namespace utility
