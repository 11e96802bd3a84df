// PostgreSQL's driver edits whichever row lies where the page's row lay when the SELECT was executed. But a row that is deleted
// or changed leaves its place, and the table gives that to any other one sooner or later.
//
// So the rows with the values of the page are looked for before the edit, and again after it: there must be one, and one of
// them must have left its place by then.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "quillon/pages/row_edit.h"
#include "quillon/tables/rows/key_condition.h"

namespace nrstruct_sql {

class PlaceCheck {
public:
    PlaceCheck(utility::TBROWSERSTATE& state, const RowEdit& edit, const Operation& operation)
        : state_(state), edit_(edit), operation_(operation) {}

    enum class Verdict : std::uint8_t { right, wrong_row, failed }; // the last two are reported

    // Overwrites the row's buffers. Both are `right` for other drivers, and for a row without any value to look for.
    Verdict before_edit();
    Verdict after_edit();

    // After an update, for the next check: the page gets the row as the database has stored it, with what triggers have set.
    void show_as_stored() const;

private:
    bool read_row() const;
    std::vector<global::TUNIVALELEM> row_values() const;
    TWHERE condition() const;
    std::optional<std::int64_t> places();
    Verdict refuse_row() const;

    utility::TBROWSERSTATE& state_;
    const RowEdit& edit_;
    const Operation& operation_;
    std::string text_; // empty: there is nothing to check
    std::int64_t before_ = 0;
    Parameters parameters_;
    Statement statement_; // goes before the values
};

} // namespace nrstruct_sql
