// Finds the rows of a page on the page that has replaced it.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "quillon/state/browser_state.h"
#include "quillon/state/definitions.h"

namespace utility {

// Returns the places for `ShownPages::replace`. A row is found by its keys or, in a table without keys, by all its values. It
// is not found if it was deleted on the old page, if several rows of the new page look the same, or if the table has other keys
// now.
std::optional<std::vector<std::int32_t>> Row_Places(const TBROWSERSTATE& old_page, const TTABLECOLUMNS& old_table,
                                                    const TBROWSERSTATE& new_page, const TTABLECOLUMNS& new_table);

} // namespace utility
