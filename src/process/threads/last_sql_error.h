// The last SQL error of each thread: where a statement fails, its error is noted here, and the worker that ran the statement
// builds its answer from it.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace threadvalue {

// The database's own error number; errors that this program finds itself are -70000 and below.
inline thread_local std::int32_t SQLERROR_ATTRIBUTE = 0;

constexpr std::int32_t first_own_error = -70'000;

} // namespace threadvalue

namespace threadvalue_errormsg {

inline thread_local std::string SQLERROR_ATTRIBUTE;

// Notes an error that this program has found: its number becomes -70000 minus the code.
inline void Set_SQL_Error(std::uint8_t code, std::string_view message) {
    threadvalue::SQLERROR_ATTRIBUTE = threadvalue::first_own_error - code;
    SQLERROR_ATTRIBUTE = message;
}

} // namespace threadvalue_errormsg
