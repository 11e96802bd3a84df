// Executes SQL texts directly, and replaces the parameter markers in the statements of scripts.
//
// All functions that execute a text throw an exception if it is no valid UTF-8 or contains U+0000, as `SqlText` does. Nothing
// has been done then.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>

#include "quillon/nrstruct_sql/buffers/parameter_buffer.h"
#include "quillon/nrstruct_sql/connection.h"

namespace nrstruct_sql {

struct ExecDirectResult {
    std::int64_t rows = 0; // that the statement has changed; -1 when the driver did not say
    bool success = false;
};

// Executes a text, reads all its results, and commits as `auto_commit` says. The connection is repaired only if the statement
// cannot be allocated, because after a later failure nobody knows what the statement has done. After a failure, its changes are
// rolled back, and a connection that proves broken is closed.
ExecDirectResult ExecDirect(std::string_view text, TDBCONNECTION& connection, const Caller& caller);

struct ExecuteCommandResult {
    std::int64_t value = 0;
    bool success = false;
};

// Executes a text and fetches the integer in the first column of its first row.
ExecuteCommandResult ExecuteCommand(std::string_view text, TDBCONNECTION& connection, const Caller& caller);

// Binds texts to the markers of a statement that has no parameters bound yet. A failure is not reported.
bool Bind_Texts(const TDBCONNECTION& connection, const Statement& statement, std::initializer_list<std::string_view> values,
                Parameters& parameters);

// Executes a text without a trace, a report, a commit or a timeout.
bool Exec_Direct_Once(TDBCONNECTION& connection, std::string_view text);

// Returns the whole text of a column in the current row of a result, whatever its length. None for a NULL, and after a failure.
std::optional<std::string> Get_Text(const TDBCONNECTION& connection, const Statement& statement, SQLUSMALLINT column);

// Replaces every "#PAR#" with a parameter marker, and returns their number. The text keeps its length. The function ignores
// quotes and comments.
std::int32_t Replace_Par_Markers(std::string& text);

constexpr std::string_view Parameter_Marker() { return "?"; }

// --- SQL data types, as the catalogue gives them

constexpr bool Is_Char_Type(std::int32_t type) { return type == SQL_CHAR || type == SQL_VARCHAR; }
constexpr bool is_any_text_type(std::int32_t type) {
    return Is_Char_Type(type) || type == SQL_LONGVARCHAR || type == SQL_WCHAR || type == SQL_WVARCHAR ||
           type == SQL_WLONGVARCHAR;
}
constexpr bool is_binary_type(std::int32_t type) { return type <= SQL_BINARY && type >= SQL_LONGVARBINARY; }
constexpr bool Is_Not_Numeric_Type(std::int32_t type) {
    return !(type >= SQL_NUMERIC && type <= SQL_DOUBLE) && type != SQL_TINYINT && type != SQL_BIGINT;
}

// Writes the statistics of the database interface into a file. ODBC keeps none, so there is never a file.
constexpr bool Write_Report(std::int32_t /*selector*/, std::string_view /*file_name*/) { return false; }

} // namespace nrstruct_sql
