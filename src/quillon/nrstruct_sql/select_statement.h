// The prepared SELECT of a browser: it shows a table page by page through one statement with a scrollable cursor.
//
// A browser passes its earlier statement to the next request. If the text, the page size and the cursor are the same, the
// statement is not prepared again: it is only executed, with the new values.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "quillon/nrstruct_sql/buffers/fetch_buffer.h"
#include "quillon/nrstruct_sql/buffers/parameter_buffer.h"
#include "quillon/nrstruct_sql/catalogue.h"
#include "quillon/nrstruct_sql/statement.h"

namespace nrstruct_sql {

// What a browser wants to do with its cursor. The kind of database decides which cursor it gets.
struct CursorWish {
    bool forward_only = false;
    bool lock = false;
    bool read_only = false;

    bool operator==(const CursorWish&) const = default;
};

struct TSELECTSTMT {
    // A statement with the values of its parameters, whose addresses the driver knows.
    struct WithParameters {
        Parameters parameters;
        Statement statement; // the last member: it goes before the values
    };

    std::string text;             // as prepared
    std::int32_t rowset_size = 0; // the rows of a page, which one fetch reads
    CursorWish cursor;
    std::int32_t total_rows = -1;           // of the result; -1 when nobody knows
    std::int32_t next_page = 0;             // the one that a forward-only cursor fetches next; 0 for a scrollable one
    bool is_closed = false;                 // its result is gone, although it has its statement
    SQLULEN rows_fetched = 0;               // by the last fetch; the driver keeps this address, and that of the next
    std::vector<SQLUSMALLINT> row_statuses; // of the last fetch
    std::vector<CFETCHDATA> buffers;        // one for each column of the structure; NULL for one that the table lacks
    WithParameters select;                  // executed, with the cursor before the first row
    WithParameters count;                   // empty unless the rows had to be counted
};

struct SelectRequest {
    std::string_view table; // as `Qualified_Table_Name` writes it
    std::span<const sqlrec32::TSTRUCTITEMDATA> structure;
    std::span<const TCOLUMNDESCRIPT> descriptions; // of the structure's columns

    std::string_view condition = {}; // the client's own, with "#PAR#" for values
    std::string_view order = {};
    bool bind = false; // puts the values into the condition; without it, a reused statement keeps those that it has
    std::span<const global::TUNIVAL> values = {};

    std::int32_t rowset_size = 1; // 1 to 32,767
    CursorWish cursor = {};
};

// Prepares and executes the SELECT. Returns null after a failure, which is reported. `previous` may be null. It still belongs
// to the caller, who frees it after the call. If its statements were reused, it has none afterwards. After a failure it has
// them back, but their result is lost. Throws an INVALID_UTFENCODING, before anything else is done, if the condition or the
// order is no valid UTF-8.
std::unique_ptr<TSELECTSTMT> PrepareSelectStmt(TSELECTSTMT* previous, const SelectRequest& request, TDBCONNECTION& connection,
                                               const Caller& caller);

// Frees the record, which may be null, and ends the transaction that was opened by reading. The memory of a large result is
// returned to the operating system.
void FreeSelectStmt(TDBCONNECTION& connection, std::unique_ptr<TSELECTSTMT> record);

} // namespace nrstruct_sql
