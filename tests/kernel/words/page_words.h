// The text commands of database_words.h for browsers and page connections, which show a table page by page.
//
//     words.run("browse b SAMPLES 10 edit (5) where id > #PAR# order id").outcome; // "editable, 95 = 0 + 10 + 85"
//     words.run("last b").outcome;                                                 // "95 = 85 + 10 + 0"
//     words.run("set_cell b 1 2 ('plug')").outcome;                                // "OK"
//
// The outcome of a page is "TOTAL = BEFORE + ON-PAGE + AFTER": the number of rows in total, before the page, on it and after
// it. ", not read" follows when the page's flag says that it was not read. When an error answer has come, its code stands
// first. QUERY is [VALUES] [where CONDITION] [order ORDER]; the values replace the parameter markers in the condition.
//
//     browse BROWSER TABLE PAGE-SIZE [edit] QUERY
//     next|previous|first|last BROWSER      page BROWSER NUMBER        refresh BROWSER NUMBER PAGE-SIZE QUERY
//     set_cell BROWSER ROW COLUMN (VALUE)   set_row BROWSER ROW ROWS   add_row BROWSER ROWS        remove_row BROWSER ROW
//     refresh_all BROWSER                   auto_refresh BROWSER on|off                            end_browser BROWSER
//     refresh_table TABLE
//     refreshed BROWSER                     waits for a page that the process sends unasked
//     not_refreshed BROWSER                 empty, unless such a page has already come
//
// Page connections. `pages` with the name of an existing page connection connects it again:
//
//     pages HANDLE TABLE PAGE-SIZE [edit] [forward] QUERY
//     page_read HANDLE PAGE                 page_insert HANDLE ROWS
//     page_update HANDLE PAGE ROW ROWS      page_delete HANDLE PAGE ROW
#pragma once

#include <cstdint>
#include <span>

#include "tests/kernel/words/word_names.h"

namespace stand_in {

inline constexpr std::uint32_t browsing_user = 77; // the process to which all browsers belong

std::span<const DatabaseWord> page_words();

} // namespace stand_in
