// Lists the connections of a database for watchdogs, listings and performance samples.
//
// The list is a copy of the registry, so the callers can write and send without holding a lock. Of a connection they may read
// only what is constant or atomic (state/worker_record.h).
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "quillon/state/databases.h"
#include "quillon/state/worker_record.h"

namespace utility {

enum class ConnectionKind : std::uint8_t { transactional, non_transactional, browse };
inline constexpr std::size_t connection_kinds = 3;

struct WatchedConnection {
    std::shared_ptr<TCONDETAIL> con;
    std::int32_t connect_id; // these two as they were together
    ConnectionKind kind;
};

// The connections of a database, in ascending order of their ids.
std::vector<WatchedConnection> Connections_Of(TDBDETAIL& database);

// The worker's current positions, as text: "U_EXECDIRECT1/D_EXECDIRECT6".
std::string Positions_Text(const TCONDETAIL& con);

// The time since the worker's last sign of life, in seconds, rounded. It is 0 before the first sign, and while the worker waits
// for a request or for its next attempt.
std::int64_t Seconds_Without_Sign(const TCONDETAIL& con);

} // namespace utility
