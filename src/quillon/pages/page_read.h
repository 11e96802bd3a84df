// Reads one page of an executed SELECT.
//
// A scrollable cursor is always given the number of the page's first row, because drivers do not agree on the meaning of
// "prior" and "last". A forward-only cursor counts its pages, and can only reach pages that it has not passed yet.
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

// Only a browser has its connection repaired, and gets the last full page if its first read asks for one after the end. A
// browser can skip pages of every forward-only cursor; a page connection can do so only with a driver that `only_goes_forward`.
enum class PageReader : bool { page_connection, browser };

enum class PageRead : std::uint8_t {
    done,      // also when there was nothing to read: the page's read flag tells
    bad_value, // the counters have moved, but the page is empty; reported
    failed,    // the counters are 0; reported
    repaired,  // the connection has been opened again, so the result is gone; the counters are as they were
};

// Reads the page into the state, together with the noted edits of its rows. The three counters add up to the total. If the page
// is after the end, all four numbers become 0, and the next read counts as the first one again. "next" on the last page and
// "prior" on the first page keep the page as it is.
PageRead ReadPage(utility::TBROWSERSTATE& state, const utility::TTABLECOLUMNS& table, PageWish wish, PageReader reader,
                  TDBCONNECTION& connection, const Caller& caller);

struct PageInfo {
    std::int32_t page;
    bool is_valid; // the cursor is forward-only
    bool restart;  // it has passed the page, so the SELECT must be executed again
};
// Which page a wish means for a forward-only cursor.
PageInfo Page_Info(const TSELECTSTMT& select, PageWish wish);

// A valid record with the table's structure, but without rows.
global::TUNIVAL Empty_Page(const utility::TTABLECOLUMNS& table);

// The values of a row of a page, from 1 on.
std::span<global::TUNIVALELEM> Page_Row(global::TUNIVAL& page, std::int32_t row);
std::span<const global::TUNIVALELEM> Page_Row(const global::TUNIVAL& page, std::int32_t row);

// Whether two rows show the same values, even if they were read at different times.
bool Shows_The_Same(std::span<const global::TUNIVALELEM> values, std::span<const global::TUNIVALELEM> others);

// Converts a value that has been written into a column of this kind to the form that a page read at this time would show.
global::TUNIVALELEM As_Shown(const global::TUNIVALELEM& written, global::TCOLUMNKIND kind, nrcalendar::TTIME time);
// What a page shows for a column of a deleted row.
global::TUNIVALELEM As_Deleted(global::TCOLUMNKIND kind, nrcalendar::TTIME time);

} // namespace nrstruct_sql
