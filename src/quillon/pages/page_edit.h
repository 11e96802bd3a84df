// Changing one row of a page, for browsers and page connections alike.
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

// Checks the row and the table's constraints, edits through the cursor where that works and by a statement elsewhere, and puts
// the change into the page that the handle keeps. `PAGE_ERROR` for a row that the page does not have, `ODBC_ERROR` with the
// thread's last SQL error for any other failure. The handle may write; unless it inserts, it has its result.
mess32::TRESULTCODE Edit_Page(Worker& worker, TOPENHANDLE& handle, const TPAGEEDIT& edit);

} // namespace utility
