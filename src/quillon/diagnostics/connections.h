// The databases and their connections, as those who watch them from outside see them.
//
// What they get are copies of the registries. So they write and send without a lock, and read of a connection only what is
// constant or atomic (state/worker_record.h).
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "quillon/state/databases.h"
#include "quillon/state/worker_record.h"

namespace utility {

// In ascending order of their ids; the record of the independent connections is not among them.
std::vector<std::shared_ptr<TDBDETAIL>> All_Databases();
// Those whose names fit a pattern, in any letter case.
std::vector<std::shared_ptr<TDBDETAIL>> Matching_Databases(std::string_view mask);

enum class ConnectionKind : std::uint8_t { transactional, non_transactional, browse };
inline constexpr std::size_t connection_kinds = 3;

struct WatchedConnection {
    std::shared_ptr<TCONDETAIL> worker;
    std::int32_t connect_id; // these two as they were together
    ConnectionKind kind;
};

// In ascending order of their ids.
std::vector<WatchedConnection> Connections_Of(TDBDETAIL& database);

// Where the worker stands: "U_EXECDIRECT1/D_EXECDIRECT6".
std::string Positions_Text(const TCONDETAIL& worker);

// The whole seconds, rounded, since its last sign of life; 0 before the first one, and while it waits of its own accord.
std::int64_t Seconds_Without_Sign(const TCONDETAIL& worker);

} // namespace utility
