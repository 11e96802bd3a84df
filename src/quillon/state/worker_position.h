// Where a worker stands in the execution of a request: the position codes that the watchdogs print beside those of the SQL
// layer (nrstruct_sql/positions.h).
//
//     con.utility_position = U_SQL_SELECT(3);
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "base/errors.h"

namespace utility {

// The codes of one operation, numbered from 0 on.
struct WorkerPositions {
    std::string_view operation;
    std::uint8_t first; // code
    std::uint8_t last;  // number

    // The code of a number. Throws a range error for a number that the operation does not have.
    constexpr std::uint8_t operator()(int number) const {
        if (number < 0 || number > last) throw errors::RANGE_ERROR("no such position");
        return static_cast<std::uint8_t>(first + number);
    }
};

inline constexpr std::uint8_t U_NONE = 0;
inline constexpr WorkerPositions U_GETDATABASEDATA{"GETDATABASEDATA", 1, 20};
inline constexpr WorkerPositions U_ENDOFTRANSACTION{"ENDOFTRANSACTION", 22, 16};
inline constexpr WorkerPositions U_EMPTYOPERATION{"EMPTYOPERATION", 39, 2};
inline constexpr WorkerPositions U_DATABASEDATACTRL{"DATABASEDATACTRL", 42, 39};
inline constexpr WorkerPositions U_DATABASENEWVALUE{"DATABASENEWVALUE", 82, 12};
inline constexpr WorkerPositions U_DATABASECONNECT{"DATABASECONNECT", 95, 6};
inline constexpr WorkerPositions U_DATABASECONTROL{"DATABASECONTROL", 102, 20};
inline constexpr WorkerPositions U_DATABASEPGCONNECT{"DATABASEPGCONNECT", 123, 7};
inline constexpr WorkerPositions U_DATABASEPGCONTROL{"DATABASEPGCONTROL", 131, 10};
inline constexpr WorkerPositions U_SQL_CONNECT{"SQL_CONNECT", 142, 10};
inline constexpr WorkerPositions U_EXECDIRECT{"EXECDIRECT", 153, 3};
inline constexpr WorkerPositions U_EXECPROC{"EXECPROC", 157, 2};
inline constexpr WorkerPositions U_SQL_CLOSE{"SQL_CLOSE", 160, 1};
inline constexpr WorkerPositions U_SQL_PREPARE{"SQL_PREPARE", 162, 5};
inline constexpr WorkerPositions U_SQL_BINDIN{"SQL_BINDIN", 168, 2};
inline constexpr WorkerPositions U_SQL_FETCH{"SQL_FETCH", 171, 2};
inline constexpr WorkerPositions U_SQL_SELECT{"SQL_SELECT", 174, 18};
inline constexpr WorkerPositions U_TRANS_OPEN{"TRANS_OPEN", 193, 4};
inline constexpr WorkerPositions U_TRANS_CONTROL{"TRANS_CONTROL", 198, 7};
inline constexpr WorkerPositions U_REFRESHTAB{"REFRESHTAB", 206, 12};
inline constexpr WorkerPositions U_AFTERREFRESH{"AFTERREFRESH", 219, 1};
inline constexpr WorkerPositions U_BLOBCONTROL{"BLOBCONTROL", 221, 4};

// The name of a code: "U_NONE", "U_SQL_SELECT18". Throws a range error for a number that is no code.
std::string Worker_Position_Image(std::uint8_t position);

} // namespace utility
