// The connections of the databases, listed for operators:
//
//     ->Db PLANT 2 cons
//     ->Db PLANT con 1:avail , 0 handles, non-transact, idle 04.250
//     ->Db PLANT con 2:normal, 3 handles, transact 40, busy (U_EXECDIRECT1/D_EXECDIRECT6)
#pragma once

#include <cstdint>
#include <string_view>

namespace utility {

// Lists the connections of one database, by its id, or of all databases whose names fit a pattern. `connection` selects one
// connection by its number, with or without a minus sign, or by its id; 0 selects all. With `is_detailed`, the handles are
// listed below each connection. Returns false if there is no such database.
bool Show_Connect(std::string_view databases, std::int32_t connection, bool is_detailed);

} // namespace utility
