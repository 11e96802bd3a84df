// What a worker keeps for each browser and page connection: its query, its current page, and the edits of its rows.
#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "client/connection/send.h"
#include "messages/core/message.h"
#include "quillon/nrstruct_sql/buffers/value_records.h"
#include "quillon/nrstruct_sql/select_statement.h"
#include "quillon/state/definitions.h"

namespace utility {

struct TPAGEQUERY {
    std::int32_t page_size = 0; // rows
    std::string condition = {};
    std::string order_by = {};
    std::vector<global::TUNIVAL> values = {}; // that were bound last to the markers of a condition
    nrstruct_sql::CursorWish cursor = {};

    void suit(const TTABLESTORAGE& storage) { cursor.lock = storage.is_index_organized; }
};

// Notes about rows that were edited by separate statements after the SELECT had been executed, because the result does not show
// those edits. A row is identified by its number in the result.
class RowNotes {
public:
    struct Note {
        bool is_deleted = false;
        bool is_lost = false;                               // an edit could find another row in place of this one
        std::map<std::int32_t, global::TUNIVALELEM> values; // by their columns, from 1 on
        std::string printed_row;                            // as the database has stored it, where that was asked for
    };

    const Note* find(std::int32_t row) const; // null when there is none
    bool have_times() const;
    // Returns the note of a row, to be changed. A rollback takes back changes that are not committed yet.
    Note& change(std::int32_t row, bool is_committed);

    void commit() { before_.clear(); }
    void roll_back();

private:
    std::map<std::int32_t, Note> notes_;
    std::map<std::int32_t, Note> before_; // of the rows that the open database transaction has changed
};

// Finds the row that an edit means. An edit names only a place on the page that the operator sees. If a refresh replaces this
// page, the row can have another place on the new page. The operator still sees the old page while the new one waits behind
// large answers, and while it is on its way. Some of his edits have then not arrived yet.
class ShownPages {
public:
    // The page answers a command that has arrived at this time. All later edits mean this page, because its client waits for
    // it.
    explicit ShownPages(std::int64_t command = 0);

    // Call this when a refresh has replaced the page. `places` contains, for each row of the old page, its place on the new
    // one, or 0 if it is not there. None: the pages have different columns.
    void replace(std::optional<std::vector<std::int32_t>> places);
    // The new page is written to the network between these two times.
    void note_sent(client::TimeToCome before, client::TimeToCome after);

    // Returns the place on the present page of the row that an edit means, by the time at which the edit has arrived. 0 if the
    // row is not there, or if the edit can mean two different rows. None if the edit means a page that is not known any more,
    // for example because the present one has other columns.
    std::optional<std::int32_t> present_place(std::int32_t row, std::int64_t arrival) const;

private:
    struct Page {
        client::TimeToCome sent_after, sent_before; // null: not sent yet
        std::vector<std::int32_t> places = {};      // of its rows on the present page, which has none itself
    };
    std::vector<Page> pages_; // the present one is the last
};

struct TBROWSERSTATE : TPAGEQUERY {
    mess32::THEADER request_header = {}; // of the request that has opened it
    nrstruct_sql::TPAGESTATE page = {};
    std::unique_ptr<nrstruct_sql::TSELECTSTMT> select = {}; // null: a browser that shows nothing
    bool edits_by_cursor = false;                           // else by statements

    // For each row of the page that the cursor stands on, whether the cursor still has it. Empty while it stands on none.
    std::vector<bool> current_rows = {};
    RowNotes notes = {};
    ShownPages shown{}; // of a browser that may edit

    // Whether the SELECT is executed, and its pages can be fetched as far as anybody knows.
    bool has_result() const { return select && select->select.statement && !select->is_closed; }
    // Whether an edit can name this row of the page, from 1 on.
    bool has_row(std::int32_t row) const;

    // Call this when the time zone of the database's times has changed. The database still has the times of the notes as they
    // were written in the old zone, so with the new zone, an edit could find another row. The SELECT must be executed again.
    void after_change_of_zone();

    // The end of the database transaction that a page connection works in.
    void after_commit() { notes.commit(); }
    void after_rollback(bool closes_cursors);
};

} // namespace utility
