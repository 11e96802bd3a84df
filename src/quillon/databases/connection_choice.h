// Which connection of a database a request gets.
//
// A database transaction has a connection of its own. Everything else shares the connections of a pool, and browsers have a
// pool of their own when the database is defined with one. What is idle is used again before a new connection is made.
//
// On the message-processing thread alone, so what was found is still there when the request is queued. Nothing waits here
// (waiting_line.h does).
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "quillon/databases/new_connection.h"

namespace utility {

enum class MayCreate : bool { no, yes };

// The connection of a database transaction, or one for a new transaction. `QLN_SEQUENCE_ERROR` for a transaction that is not
// open, and for an id that none can have: they are above 0.
TCHOSENCONNECTION XGetMyConnect(const std::shared_ptr<TDBDETAIL>& database, std::int32_t dbTransId, MayCreate may_create,
                                const std::string& creation_text);

// For work outside transactions. A browser gives the number of connections that browsers may have, everybody else 0.
TCHOSENCONNECTION Get_Free_Connection(const std::shared_ptr<TDBDETAIL>& database, std::int32_t browse_limit,
                                      const std::string& creation_text);

// A connection that a script has defined with its own connect string: an idle one of the same string, or a new one. Its id is
// the request's where that is free. `OTHER_ERROR` for a string that is too long.
TCHOSENCONNECTION Get_Independent_Connection(std::string_view connect_string, std::int32_t TransactId,
                                             const std::string& creation_text);

// A handle that a queued request is going to open.
struct TOPENING {
    std::shared_ptr<TCONDETAIL> worker;
    std::int32_t id = 0;
};
// Of all databases; with an id, only those. Who looks here first, and then into the registry of handles, misses none.
std::vector<TOPENING> Openings(std::optional<std::int32_t> id = std::nullopt);

} // namespace utility
