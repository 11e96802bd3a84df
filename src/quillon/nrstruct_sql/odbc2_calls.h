// Calls of ODBC 2 that the layer uses, expressed in those of ODBC 3, and the driver's diagnostics as a text.
#pragma once

#include <cstdint>
#include <string>

#include "quillon/nrstruct_sql/odbc.h"

namespace sql_3x::utils {

// Of a transaction: SQL_COMMIT or SQL_ROLLBACK. On the connection, on the environment when that is null.
SQLRETURN SQLTransact(SQLHENV environment, SQLHDBC connection, SQLSMALLINT completion);

// `keyset_size` is the size of a keyset or one of SQL_SCROLL_FORWARD_ONLY, _KEYSET_DRIVEN, _DYNAMIC and _STATIC. One that is
// positive but not above the rowset size is an SQL_ERROR without a call.
SQLRETURN SQLSetScrollOptions(SQLHSTMT statement, SQLUSMALLINT concurrency, SQLLEN keyset_size, SQLUSMALLINT rowset_size);

// Fetches a rowset. The driver keeps both addresses until the next call. `use_odbc_2` makes the old call itself, which Oracle's
// driver needs.
SQLRETURN SQLExtendedFetch(bool use_odbc_2, SQLHSTMT statement, SQLUSMALLINT orientation, SQLLEN offset, SQLULEN& rows_fetched,
                           SQLUSMALLINT* row_status);

SQLRETURN SQLParamOptions(SQLHSTMT statement, SQLULEN parameter_sets, SQLULEN* processed);

struct Diagnostics {
    std::int32_t code; // the database's own error number; the result of the reading when that failed
    std::string text;  // "(42S02)no such table ErrorCode= 1"
};

// The first diagnostic record of the most specific handle that is not null. A PROGRAM_ERROR when all are.
Diagnostics Get_Error_Text(SQLHENV environment, SQLHDBC connection, SQLHSTMT statement);

} // namespace sql_3x::utils
