// The kinds of database requests, for the statistics, and the names of the operations inside them, for traces.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>

#include "base/enumeration.h"
#include "messages/m-db/requests.h"

namespace utility {

ENUMERATION(TREQUESTKIND, std::uint8_t, BROWSER_OPEN, BROWSER_CONTROL, BROWSER_EDIT, DB_CONNECT, DB_CONTROL, PG_CONNECT,
            PG_CONTROL, DB_REFRESH_TABLE, DB_CONTROL_BLOB, SQL_CONNECT, SQL_FREE, SQL_PREPARE, SQL_BINDIN, SQL_FETCH,
            DB_TRANS_OPEN, DB_TRANS_CONTROL, SQL_EXEC_DIRECT, SQL_EXEC_PROC, SQL_SELECT, DB_TRANSACT_ABORT,
            DB_TRANSACT_ABORT_SBS, DB_CLOSECON_SBS, DB_RECONNECT_AFTER_ERROR)

inline std::size_t request_kinds() { return enumeration::values<TREQUESTKIND>().size(); }
// The first kinds, up to `SQL_FREE`, are also counted for their table.
inline constexpr std::size_t table_request_kinds = enumeration::code(TREQUESTKIND::SQL_FREE) + 1;

// The name of an operation in traces; those of a page connection all have the same width. It is "?" for an operation that the
// request does not have. Throws a range error for a number that is no operation.
std::string_view Pg_Operation_Image(m::db::TDBOPERATION operation);
std::string_view Blob_Operation_Image(m::db::TDBOPERATION operation, bool is_direct);

} // namespace utility
