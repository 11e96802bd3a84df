// Changes one row of a page, for browsers and page connections.
#pragma once

#include <cstdint>
#include <string_view>

#include "messages/m-o/values.h"
#include "quillon/worker/worker.h"

namespace utility {

struct TPAGEEDIT {
    std::string_view label; // of the operation, in reports
    m::o::TBROWSEREDIT action;
    std::int32_t row;             // of the page, from 1 on
    std::int32_t column;          // the only one that an update writes; below 1: the whole row
    const global::TUNIVAL& value; // of that column; else a record, of which the first row counts
};

// Checks the row and the table's constraints, and edits the row: through the cursor if the driver can do that, else by a
// statement. Then it puts the change into the page that the handle keeps. Returns `PAGE_ERROR` if the page does not have the
// row, and `ODBC_ERROR` with the thread's last SQL error for any other failure. The caller has checked that the handle may
// write and, unless the edit is an insert, that it has its result.
mess32::TRESULTCODE Edit_Page(Worker& worker, TOPENHANDLE& handle, const TPAGEEDIT& edit);

} // namespace utility
