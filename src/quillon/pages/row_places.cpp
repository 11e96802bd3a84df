#include "quillon/pages/row_places.h"

#include <algorithm>
#include <cstddef>
#include <map>
#include <span>

#include "quillon/pages/page_read.h"
#include "quillon/pages/row_condition.h"

namespace utility {

using namespace nrstruct_sql;
using global::TUNIVALELEM;

namespace {

using Columns = std::vector<std::int32_t>; // as positions in the structure, from 1 on
using Row = std::span<const TUNIVALELEM>;

// Orders rows by the values that the page shows in these columns.
struct ByValues {
    const Columns& columns;

    bool operator()(Row one, Row other) const {
        for (const std::int32_t column : columns) {
            const TUNIVALELEM &value = one[static_cast<std::size_t>(column - 1)],
                              &next = other[static_cast<std::size_t>(column - 1)];
            const bool is_valid = value.status.has(global::TSTATUSBIT::VALID),
                       is_next_valid = next.status.has(global::TSTATUSBIT::VALID);
            if (is_valid != is_next_valid) return is_next_valid;
            if (value.payload() != next.payload()) return value.payload() < next.payload();
        }
        return false;
    }
};

std::int32_t rows_of(const TBROWSERSTATE& page) { return static_cast<std::int32_t>(page.current_rows.size()); }

// Whether the rows have the same values in these columns. Different values can look the same on a page. So if the driver has
// delivered both of them, its own values are compared. It has not delivered what was written by an edit.
bool are_same(const TBROWSERSTATE& old_page, std::int32_t old_row, const TBROWSERSTATE& new_page, std::int32_t new_row,
              const Columns& columns) {
    const RowNotes::Note* const note = old_page.notes.find(old_page.page.rows_before + old_row);
    const bool has_buffers = old_page.select && !old_page.edits_by_cursor;
    return std::ranges::all_of(columns, [&](std::int32_t column) {
        const auto place = static_cast<std::size_t>(column - 1);
        if (!has_buffers || (note && note->values.contains(column)))
            return Page_Row(old_page.page.page, old_row)[place].payload() ==
                   Page_Row(new_page.page.page, new_row)[place].payload();
        return Is_Same(old_page.select->buffers[place].row(old_row), new_page.select->buffers[place].row(new_row));
    });
}

} // namespace

std::optional<std::vector<std::int32_t>> Row_Places(const TBROWSERSTATE& old_page, const TTABLECOLUMNS& old_table,
                                                    const TBROWSERSTATE& new_page, const TTABLECOLUMNS& new_table) {
    const TTABLEDEFINITIONS earlier = old_table.definitions(), later = new_table.definitions();
    if (!Have_Same_Columns(earlier, later)) return std::nullopt;
    std::vector<std::int32_t> places(old_page.current_rows.size());
    if (!Still_Hold(earlier, later)) return places;
    const Columns columns = Identifying_Columns(old_table);
    std::map<Row, std::int32_t, ByValues> found(ByValues{columns});
    for (std::int32_t row = 1; row <= rows_of(new_page); ++row) {
        const auto [place, is_new] = found.try_emplace(Page_Row(new_page.page.page, row), row);
        if (!is_new) place->second = 0;
    }
    for (std::int32_t row = 1; row <= rows_of(old_page); ++row) {
        const auto place = old_page.has_row(row) ? found.find(Page_Row(old_page.page.page, row)) : found.end();
        if (place != found.end() && place->second != 0 && are_same(old_page, row, new_page, place->second, columns))
            places[static_cast<std::size_t>(row - 1)] = place->second;
    }
    return places;
}

} // namespace utility
