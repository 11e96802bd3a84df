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

namespace {

std::int32_t place_in(const std::vector<std::int32_t>& places, std::int32_t row) {
    return row < 1 || std::cmp_greater(row, places.size()) ? 0 : places[static_cast<std::size_t>(row - 1)];
}

// From this time after a page was written, all edits that arrive mean this page: the operator sees it, and his earlier edits
// have arrived.
constexpr std::int64_t on_its_way = 150'000'000; // nanoseconds

client::TimeToCome known(std::int64_t time) { return std::make_shared<const std::atomic<std::int64_t>>(time); }

std::int64_t value(const client::TimeToCome& time) { return time ? time->load() : client::not_yet; }

bool are_in_their_places(const std::vector<std::int32_t>& places) {
    if (places.empty()) return false; // the rows of that page must not be found any more
    for (std::size_t row = 0; row < places.size(); ++row)
        if (std::cmp_not_equal(places[row], row + 1)) return false;
    return true;
}

} // namespace

ShownPages::ShownPages(std::int64_t command)
    : pages_{{.sent_after = known(command), .sent_before = known(command - on_its_way)}} {}

void ShownPages::replace(std::optional<std::vector<std::int32_t>> places) {
    if (places && are_in_their_places(*places)) return; // an edit means the same row on both pages
    if (places) {
        for (Page& page : pages_)
            std::ranges::transform(page.places, page.places.begin(),
                                   [&](std::int32_t place) { return place_in(*places, place); });
        pages_.back().places = *std::move(places);
    } else {
        pages_.clear();
    }
    pages_.emplace_back();
    constexpr std::size_t most = 100; // several can wait for the network, or be executed before a waiting edit
    if (pages_.size() > most) pages_.erase(pages_.begin());
}

void ShownPages::note_sent(client::TimeToCome before, client::TimeToCome after) {
    if (!pages_.back().sent_after) pages_.back() = {.sent_after = std::move(before), .sent_before = std::move(after)};
}

std::optional<std::int32_t> ShownPages::present_place(std::int32_t row, std::int64_t arrival) const {
    std::optional<std::int32_t> result;
    for (auto page = pages_.rbegin(); page != pages_.rend(); ++page) {
        if (arrival < value(page->sent_after)) continue; // nobody had seen it
        const std::int32_t place = page == pages_.rbegin() ? row : place_in(page->places, row);
        if (result && *result != place) return 0; // the client may have seen this page or the next one
        result = place;
        if (arrival - on_its_way >= value(page->sent_before)) return result;
    }
    return std::nullopt;
}

bool TBROWSERSTATE::has_row(std::int32_t row) const {
    if (row < 1 || std::cmp_greater(row, current_rows.size())) return false;
    const RowNotes::Note* const note = notes.find(page.rows_before + row);
    return current_rows[static_cast<std::size_t>(row - 1)] && !(note && (note->is_deleted || note->is_lost));
}

void TBROWSERSTATE::after_change_of_zone() {
    if (!select || !notes.have_times()) return;
    select->is_closed = true;
    current_rows.clear(); // a refresh must not find these rows by their old times
}

void TBROWSERSTATE::after_rollback(bool closes_cursors) {
    notes.roll_back();
    if (edits_by_cursor) current_rows.clear(); // the buffers contain values that were rolled back
    if (closes_cursors && select) select->is_closed = true;
}

} // namespace utility
