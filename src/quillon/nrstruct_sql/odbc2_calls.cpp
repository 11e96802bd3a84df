#include "quillon/nrstruct_sql/odbc2_calls.h"

#include <algorithm>
#include <optional>

#include "base/errors.h"
#include "foundation/text/numbers/image.h"

namespace sql_3x::utils {

namespace {

// An attribute that is a number is passed in place of a pointer.
SQLRETURN set_number(SQLHSTMT statement, SQLINTEGER attribute, SQLULEN value) {
    return SQLSetStmtAttr(statement, attribute, reinterpret_cast<SQLPOINTER>(value), 0);
}

std::optional<SQLULEN> cursor_type(SQLLEN keyset_size, SQLUSMALLINT rowset_size) {
    if (rowset_size < keyset_size) return SQL_CURSOR_KEYSET_DRIVEN;
    switch (keyset_size) {
    case SQL_SCROLL_FORWARD_ONLY: return SQL_CURSOR_FORWARD_ONLY;
    case SQL_SCROLL_KEYSET_DRIVEN: return SQL_CURSOR_KEYSET_DRIVEN;
    case SQL_SCROLL_DYNAMIC: return SQL_CURSOR_DYNAMIC;
    case SQL_SCROLL_STATIC: return SQL_CURSOR_STATIC;
    default: return std::nullopt;
    }
}

} // namespace

SQLRETURN SQLTransact(SQLHENV environment, SQLHDBC connection, SQLSMALLINT completion) {
    return connection ? SQLEndTran(SQL_HANDLE_DBC, connection, completion)
                      : SQLEndTran(SQL_HANDLE_ENV, environment, completion);
}

SQLRETURN SQLSetScrollOptions(SQLHSTMT statement, SQLUSMALLINT concurrency, SQLLEN keyset_size, SQLUSMALLINT rowset_size) {
    const std::optional<SQLULEN> type = cursor_type(keyset_size, rowset_size);
    if (!type) return SQL_ERROR;
    SQLRETURN result = set_number(statement, SQL_ATTR_CURSOR_TYPE, *type);
    if (SQL_SUCCEEDED(result)) result = set_number(statement, SQL_ATTR_CONCURRENCY, concurrency);
    if (SQL_SUCCEEDED(result) && keyset_size > 0)
        result = set_number(statement, SQL_ATTR_KEYSET_SIZE, static_cast<SQLULEN>(keyset_size));
    // The first size is that of SQLExtendedFetch, the second that of SQLFetch and SQLFetchScroll.
    if (SQL_SUCCEEDED(result)) result = set_number(statement, SQL_ROWSET_SIZE, rowset_size);
    if (SQL_SUCCEEDED(result)) result = set_number(statement, SQL_ATTR_ROW_ARRAY_SIZE, rowset_size);
    return result;
}

SQLRETURN SQLExtendedFetch(bool use_odbc_2, SQLHSTMT statement, SQLUSMALLINT orientation, SQLLEN offset, SQLULEN& rows_fetched,
                           SQLUSMALLINT* row_status) {
    if (use_odbc_2) return ::SQLExtendedFetch(statement, orientation, offset, &rows_fetched, row_status);
    SQLRETURN result = SQLSetStmtAttr(statement, SQL_ATTR_ROWS_FETCHED_PTR, &rows_fetched, 0);
    if (SQL_SUCCEEDED(result)) result = SQLSetStmtAttr(statement, SQL_ATTR_ROW_STATUS_PTR, row_status, 0);
    if (SQL_SUCCEEDED(result)) result = SQLFetchScroll(statement, static_cast<SQLSMALLINT>(orientation), offset);
    return result;
}

SQLRETURN SQLParamOptions(SQLHSTMT statement, SQLULEN parameter_sets, SQLULEN* processed) {
    const SQLRETURN result = set_number(statement, SQL_ATTR_PARAMSET_SIZE, parameter_sets);
    if (!SQL_SUCCEEDED(result)) return result;
    return SQLSetStmtAttr(statement, SQL_ATTR_PARAMS_PROCESSED_PTR, processed, 0);
}

Diagnostics Get_Error_Text(SQLHENV environment, SQLHDBC connection, SQLHSTMT statement) {
    const SQLSMALLINT type = statement ? SQL_HANDLE_STMT : connection ? SQL_HANDLE_DBC : SQL_HANDLE_ENV;
    const SQLHANDLE handle = statement ? statement : connection ? connection : environment;
    if (!handle) throw errors::PROGRAM_ERROR("no valid handle was passed");

    SQLWCHAR state[6] = {};
    SQLINTEGER native_error = 0;
    SQLWCHAR message[512] = {};
    SQLSMALLINT length = 0;
    const SQLRETURN result =
        SQLGetDiagRecW(type, handle, 1, state, &native_error, message, static_cast<SQLSMALLINT>(std::size(message)), &length);
    if (!SQL_SUCCEEDED(result)) return {result, "ErrorCode= ??? - Get Error Failure"};
    // The length is that of the whole message, even if the message was cut.
    const std::size_t held =
        std::min<std::size_t>(static_cast<std::size_t>(std::max<SQLSMALLINT>(length, 0)), std::size(message));
    return {native_error, "(" + nrstruct_sql::utf8(state, std::size(state)) + ")" + nrstruct_sql::utf8(message, held) +
                              " ErrorCode=" + number::image(native_error)};
}

} // namespace sql_3x::utils
