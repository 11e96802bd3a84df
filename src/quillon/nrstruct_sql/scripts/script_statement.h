// Prepares the SQL statements of scripts, binds their values and executes them. script_fetch.h reads their rows.
//
// Failures are reported. If the connection commits by itself, the changes of the failed statement are rolled back. If a
// procedure has several results, the script gets the first one.
#pragma once

#include <array>
#include <cstdint>
#include <deque>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "quillon/nrstruct_sql/buffers/fetch_buffer.h"
#include "quillon/nrstruct_sql/buffers/parameter_buffer.h"
#include "quillon/nrstruct_sql/statement.h"

namespace nrstruct_sql {

// The statement that a script holds. The driver knows the addresses of its buffers, so it must not be moved.
struct TSCRIPTSTMT {
    static constexpr std::int32_t largest_rowset = 1024;

    std::int32_t rowset_size = largest_rowset; // the rows that one fetch reads
    std::vector<global::TCOLUMNKIND> columns;  // of the result, as the script has announced them
    Parameters parameters;                     // of the last binding
    std::vector<CFETCHDATA> buffers;           // one for each column, from the first execution on
    std::array<SQLUSMALLINT, largest_rowset> row_statuses = {};
    std::map<std::size_t, CFETCHDATA> reals; // numbers whose texts are read one by one, by the places of their columns
    SQLULEN rows_in_rowset = 0;
    SQLULEN next_row = 1;     // of the rowset, for the next fetch; behind the last when all are read
    bool is_executed = false; // there are rows to be fetched, or none of them are left
    bool is_query = false;    // the driver knew its columns before the execution; asked only where `calls_block_connection`
    bool has_result = false;  // of its last execution, with or without rows
    // The values that the script has not fetched yet, row by row, if the whole result had to be read at once.
    std::optional<std::deque<global::TUNIVALELEM>> taken;

    Statement statement; // the last member: it goes before the buffers
};

struct ScriptText {
    std::string_view text;                             // raises a failure as `SqlText` does, before anything else is done
    std::span<const global::TUNIVALKIND> columns = {}; // the kinds of the result's columns
    bool has_parameters = false;                       // "#PAR#" stands for values, and `BindSqlStmt` executes the statement
    bool reading_only = false;   // refuses, without executing it, a text without a result or with two statements
    bool caller_commits = false; // once it has the rows: with `commit_changes`, or else `undo_changes`
};

struct PreparedScript {
    std::unique_ptr<TSCRIPTSTMT> statement; // null after a failure
    bool is_refused = false;                // by `reading_only`, which is no failure and not reported
};

// Prepares a statement and, if it has no parameters, executes it. The connection is repaired only before the execution. If a
// later failure shows that the connection is broken, it is closed.
PreparedScript PrepareSqlStmt(const ScriptText& script, TDBCONNECTION& connection, const Caller& caller);

// Executes the statement with the first row of a record as its parameters. The rest of its last result is dropped. After a
// failure the statement can be bound again. Null is refused, and so is a statement whose connection has been closed.
bool BindSqlStmt(TSCRIPTSTMT* script, const global::TUNIVAL& parameters, TDBCONNECTION& connection, const Caller& caller);

// Fetches the next rowset into the buffers, with the same result as `Fetch_Next_Rowset`.
SQLRETURN Fetch_Script_Rowset(const TDBCONNECTION& connection, TSCRIPTSTMT& script);

} // namespace nrstruct_sql
