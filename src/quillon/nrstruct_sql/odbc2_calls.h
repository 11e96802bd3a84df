// Provides the functions of ODBC 2 that this layer uses, based on those of ODBC 3, and reads the driver's diagnostics as a
// text.
#pragma once

#include <cstdint>
#include <string>

#include "quillon/nrstruct_sql/odbc.h"

namespace sql_3x::utils {

// Ends a transaction with SQL_COMMIT or SQL_ROLLBACK: that of the connection or, if this is null, those of the environment.
SQLRETURN SQLTransact(SQLHENV environment, SQLHDBC connection, SQLSMALLINT completion);

// `keyset_size` is the size of a keyset or one of SQL_SCROLL_FORWARD_ONLY, _KEYSET_DRIVEN, _DYNAMIC and _STATIC. If it is
// positive but not above the rowset size, the result is SQL_ERROR, and no function is called.
SQLRETURN SQLSetScrollOptions(SQLHSTMT statement, SQLUSMALLINT concurrency, SQLLEN keyset_size, SQLUSMALLINT rowset_size);

// Fetches a rowset. The driver keeps the addresses of `rows_fetched` and `row_status` until the next call. `use_odbc_2` calls
// the old function itself, which Oracle's driver needs.
SQLRETURN SQLExtendedFetch(bool use_odbc_2, SQLHSTMT statement, SQLUSMALLINT orientation, SQLLEN offset, SQLULEN& rows_fetched,
                           SQLUSMALLINT* row_status);

SQLRETURN SQLParamOptions(SQLHSTMT statement, SQLULEN parameter_sets, SQLULEN* processed);

struct Diagnostics {
    std::int32_t code; // the database's own error number; the result of the reading when that failed
    std::string text;  // "(42S02)no such table ErrorCode= 1"
};

// The first diagnostic record of the most specific handle that is not null. Throws a PROGRAM_ERROR if all are null.
Diagnostics Get_Error_Text(SQLHENV environment, SQLHDBC connection, SQLHSTMT statement);

} // namespace sql_3x::utils
