// The last SQL error of each thread. When a statement fails, its error is stored here. The worker thread that executed the
// statement then uses it for the answer.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace threadvalue {

// The error number of the database. Errors that this program itself detects have numbers of -70000 and below.
inline thread_local std::int32_t SQLERROR_ATTRIBUTE = 0;

constexpr std::int32_t first_own_error = -70'000;

} // namespace threadvalue

namespace threadvalue_errormsg {

inline thread_local std::string SQLERROR_ATTRIBUTE;

// Stores an error that this program has detected. Its number is -70000 minus the code.
inline void Set_SQL_Error(std::uint8_t code, std::string_view message) {
    threadvalue::SQLERROR_ATTRIBUTE = threadvalue::first_own_error - code;
    SQLERROR_ATTRIBUTE = message;
}

} // namespace threadvalue_errormsg
