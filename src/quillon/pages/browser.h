// The steps that browsers and page connections have in common: executing their SELECT, and sending a page to the user.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string_view>

#include "messages/m-o/values.h"
#include "quillon/pages/page_read.h"
#include "quillon/worker/worker.h"

namespace utility {

// With this text as its condition, a browser shows no rows and has no SELECT.
inline constexpr std::string_view empty_condition = "#empty#";

// The open handle that the request names. Null if it is closed, or of another kind.
TOPENHANDLE* Paged_Handle(const Worker& worker, THANDLEKIND kind);

// The number of rows on a page: the requested number, as far as the database's definition and a cursor allow it.
std::int32_t Page_Size(const TCONDETAIL& con, std::int32_t wanted);

// Returns how the database stores the table. The database is asked only once for each definition of the table.
TTABLESTORAGE Table_Storage(Worker& worker, TTABLEDETAIL& table, const TTABLECOLUMNS& columns);

// --- executing

struct TPAGESELECT {
    TPAGEQUERY query;
    std::shared_ptr<const TTABLECOLUMNS> columns; // with a structure
    bool has_new_values = false;                  // they must fit the condition; others serve only where it has markers

    // The handle whose result is to be replaced. Its statement is used again where possible. Its old result is gone then, even
    // if the new SELECT fails.
    TOPENHANDLE* previous = nullptr;
    std::optional<nrstruct_sql::PageWish> wish = {}; // of a browser; a page connection reads nothing yet
    bool goes_on = false;                            // the wish counts from where the previous result stood

    // The worker's position codes after the execution, and while the page is read. Before that, the position of the caller
    // stays.
    std::uint8_t executed = U_NONE;
    std::uint8_t reading = U_NONE;
};

struct TPAGERESULT {
    std::unique_ptr<TBROWSERSTATE> state; // null: the SELECT has failed, which is reported
    std::shared_ptr<const TTABLECOLUMNS> columns;
    nrstruct_sql::PageRead read = nrstruct_sql::PageRead::failed; // never `repaired`: both steps are done again then
};

// Executes the SELECT and reads its page.
TPAGERESULT Execute_Page_Select(Worker& worker, const TPAGESELECT& select);

// Gives the handle its new result, and frees the old one.
void Replace_Result(TCONDETAIL& con, TOPENHANDLE& handle, TPAGERESULT result);

// The table's columns by its current definition. Null when they cannot be read, when the table has no structure, and when the
// table has moved to another database than the browser's.
std::shared_ptr<const TTABLECOLUMNS> Columns_For_Refresh(Worker& worker, TTABLEDETAIL& table);

// Call this before a refresh. It commits the edits that still wait for their commit, and returns false if that fails. It also
// frees the SELECT if the database could not execute the next one beside it. `position` is the first of four codes, around
// these two steps.
bool Make_Way_For_Refresh(Worker& worker, TBROWSERSTATE& browser, std::uint8_t position);

// --- answers

// Makes the message with the browser's current page.
std::unique_ptr<m::o::DBNV> Page_Message(const TOPENHANDLE& browser, const mess32::THEADER& header);

// Sends a page without rows and counters. It follows an error answer, so that the browser does not wait for a page.
void Send_Page_Answer(const TOPENHANDLE& browser, const mess32::THEADER& header, std::uint32_t user);

// Makes the refusal of a browser's request, with the table that it concerns.
Refusal Table_Refusal(mess32::TRESULTCODE result, const TTABLEDETAIL& table);

} // namespace utility
