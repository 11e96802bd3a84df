// Reading one page of an executed SELECT.
//
// A scrollable cursor is always told the number of the page's first row: drivers do not agree on where "prior" and "last" are.
// A forward-only cursor counts its pages, and reaches only those that lie before it.
#pragma once

#include <cstdint>
#include <span>

#include "quillon/state/browser_state.h"
#include "quillon/state/definitions.h"

namespace nrstruct_sql {

enum class Direction : std::uint16_t { next = 1, first = 2, last = 3, prior = 4, page = 5, row = 50 };

struct PageWish {
    Direction direction;
    std::int32_t number = 1; // of the page or row, from 1 on; a smaller one reads nothing
};

// What a browser may do, and a page connection may not: it has its connection repaired, skips pages of any forward-only cursor,
// and gets the last full page when its first read asks for one behind the end.
enum class PageReader : bool { page_connection, browser };

enum class PageRead : std::uint8_t {
    done,      // also when there was nothing to read: the page's read flag tells
    bad_value, // the counters have moved, but the page is empty; reported
    failed,    // the counters are 0; reported
    repaired,  // the connection has been opened again, so the result is gone; the counters are as they were
};

// Reads the page into the state, with what has been noted of its rows. The three counters add up to the total. A page behind
// the end sets all four to 0, and the next read is a first one again. At either end, "next" and "prior" keep the page.
PageRead ReadPage(utility::TBROWSERSTATE& state, const utility::TTABLECOLUMNS& table, PageWish wish, PageReader reader,
                  TDBCONNECTION& connection, const Caller& caller);

struct PageInfo {
    std::int32_t page;
    bool is_valid; // the cursor is forward-only
    bool restart;  // it has passed the page, so the SELECT must be executed again
};
// The page that a wish means for a forward-only cursor.
PageInfo Page_Info(const TSELECTSTMT& select, PageWish wish);

// A valid record of the table's structure without rows.
global::TUNIVAL Empty_Page(const utility::TTABLECOLUMNS& table);

// The values of a row of a page, from 1 on.
std::span<global::TUNIVALELEM> Page_Row(global::TUNIVAL& page, std::int32_t row);

// Whether values of pages are equal, whenever they were read.
bool Shows_The_Same(std::span<const global::TUNIVALELEM> values, std::span<const global::TUNIVALELEM> others);

// A value that has been written into a column of this kind, as a page read at that time shows it.
global::TUNIVALELEM As_Shown(const global::TUNIVALELEM& written, global::TCOLUMNKIND kind, nrcalendar::TTIME time);
// The same for a row that is gone.
global::TUNIVALELEM As_Deleted(global::TCOLUMNKIND kind, nrcalendar::TTIME time);

} // namespace nrstruct_sql
