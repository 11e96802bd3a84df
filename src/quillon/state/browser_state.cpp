#include "quillon/state/browser_state.h"

#include <algorithm>
#include <utility>

namespace utility {

const RowNotes::Note* RowNotes::find(std::int32_t row) const {
    const auto found = notes_.find(row);
    return found == notes_.end() ? nullptr : &found->second;
}

bool RowNotes::have_times() const {
    const auto is_time = [](const auto& value) { return value.second.kind() == global::TUNIVALKIND::TMA; };
    return std::ranges::any_of(notes_, [&](const auto& note) { return std::ranges::any_of(note.second.values, is_time); });
}

RowNotes::Note& RowNotes::change(std::int32_t row, bool is_committed) {
    Note& note = notes_[row];
    if (!is_committed) before_.try_emplace(row, note);
    return note;
}

void RowNotes::roll_back() {
    for (auto& [row, note] : before_) notes_[row] = std::move(note);
    before_.clear();
}

bool TBROWSERSTATE::has_row(std::int32_t row) const {
    if (row < 1 || std::cmp_greater(row, current_rows.size())) return false;
    const RowNotes::Note* const note = notes.find(page.rows_before + row);
    return current_rows[static_cast<std::size_t>(row - 1)] && !(note && note->is_deleted);
}

void TBROWSERSTATE::after_change_of_zone() {
    if (select && notes.have_times()) select->is_closed = true;
}

void TBROWSERSTATE::after_rollback(bool closes_cursors) {
    notes.roll_back();
    if (edits_by_cursor) current_rows.clear(); // the buffers contain values that were rolled back
    if (closes_cursors && select) select->is_closed = true;
}

} // namespace utility
