// What browsers and page connections have in common: how their SELECT is executed, and how a page reaches its user.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string_view>

#include "messages/m-o/values.h"
#include "quillon/pages/page_read.h"
#include "quillon/worker/worker.h"

namespace utility {

// In place of a condition: the browser shows no rows, and has no SELECT.
inline constexpr std::string_view empty_condition = "#empty#";

// The open handle of this kind that the request names; null when it is of another one, or closed.
TOPENHANDLE* Paged_Handle(const Worker& worker, THANDLEKIND kind);

// The rows of a page: what was asked for, as far as the database's definition and a cursor allow.
std::int32_t Page_Size(const TCONDETAIL& connection, std::int32_t wanted);

// Asks the database once for each definition of the table.
TTABLESTORAGE Table_Storage(Worker& worker, TTABLEDETAIL& table, const TTABLECOLUMNS& columns);

// --- executing

struct TPAGESELECT {
    TPAGEQUERY query;
    std::shared_ptr<const TTABLECOLUMNS> columns; // with a structure
    bool has_new_values = false;                  // they must fit the condition; others serve only where it has markers

    // Whose result is to be replaced. Its statement is used again where that is possible: then its own result is gone, whatever
    // becomes of the new one.
    TOPENHANDLE* previous = nullptr;
    std::optional<nrstruct_sql::PageWish> wish = {}; // of a browser; a page connection reads nothing yet
    bool goes_on = false;                            // the wish counts from where the previous result stood

    // The worker's positions behind the execution, and while the page is read. Before that it has the caller's.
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

// The handle shows the new result from now on; its old one is freed.
void Replace_Result(TCONDETAIL& connection, TOPENHANDLE& handle, TPAGERESULT result);

// Those of the table as it is defined now. Null when they cannot be read, without a structure, and when the table has moved to
// another database than the browser's.
std::shared_ptr<const TTABLECOLUMNS> Columns_For_Refresh(Worker& worker, TTABLEDETAIL& table);

// Before a refresh. Commits edits that wait for it, false when that fails; and frees the SELECT where it would be in the way of
// the next one. `position` is the first of four codes, around the two.
bool Make_Way_For_Refresh(Worker& worker, TBROWSERSTATE& browser, std::uint8_t position);

// --- answers

// The browser's page as it stands.
std::unique_ptr<m::o::DBNV> Page_Message(const TOPENHANDLE& browser, const mess32::THEADER& header);

// The page without rows and counters that follows an error answer, so that the browser does not wait for one.
void Send_Page_Answer(const TOPENHANDLE& browser, const mess32::THEADER& header, std::uint32_t user);

// The refusal of a browser's request, with the table that it concerns.
Refusal Table_Refusal(mess32::TRESULTCODE result, const TTABLEDETAIL& table);

} // namespace utility
