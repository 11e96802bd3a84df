// The connections of the databases, listed for operators:
//
//     ->Db PLANT 2 cons
//     ->Db PLANT con 1:avail , 0 handles, non-transact, idle 04.250
//     ->Db PLANT con 2:normal, 3 handles, transact 40, busy (U_EXECDIRECT1/D_EXECDIRECT6)
#pragma once

#include <cstdint>
#include <string_view>

namespace utility {

// Of a database by its id, or of those whose names fit a pattern. `connection` chooses one by its number, with either sign, or
// by its id; 0 all. With `is_detailed` each has its handles below it. False when there is no such database.
bool Show_Connect(std::string_view databases, std::int32_t connection, bool is_detailed);

} // namespace utility
