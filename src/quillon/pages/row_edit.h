// One change to one row of a page, and the two ways by which it reaches the database.
//
// Both commit where the connection does that by itself, and leave nothing of an edit that fails. Failures are reported; the
// thread's last SQL error says what the requester gets to read.
#pragma once

#include <cstdint>

#include "messages/m-o/values.h"
#include "quillon/state/browser_state.h"
#include "quillon/state/definitions.h"

namespace nrstruct_sql {

struct RowEdit {
    m::o::TBROWSEREDIT action;
    const utility::TTABLECOLUMNS& table;
    std::int32_t row;              // one that the page has; an insert names none
    std::int32_t column;           // the only one that an update writes, which the table has; 0: all
    const global::TUNIVAL& values; // a record of one row with the columns of the structure; a delete has none

    // Whether the edit gives a value to this column, from 1 on.
    bool writes(std::int32_t other) const;
    const global::TUNIVALELEM& value(std::int32_t of_column) const {
        return values.record().elements.Constant_Element(of_column);
    }
};

// Puts an update or delete that is done into the page, which may be sent again without being fetched. Both ways call it.
void Show_Edit(global::TUNIVAL& page, const RowEdit& edit);

// --- through the cursor, which stands on a page with rows (cursor_edit.cpp)

// A row that somebody else has changed or deleted since it was fetched is a failure. The row's buffers, for an insert those of
// the first row, hold the new values afterwards.
bool PositionedUpdate(utility::TBROWSERSTATE& state, const RowEdit& edit, const Operation& operation);
bool PositionedDelete(utility::TBROWSERSTATE& state, const RowEdit& edit, const Operation& operation);
bool PositionedInsert(utility::TBROWSERSTATE& state, const RowEdit& edit, const Operation& operation);

// --- by a statement of its own (statement_edit.cpp)

// The row is the one with the keys that the page shows or, without keys, with all its values; there must be exactly one. What
// has become of it is noted in the state.
bool Edit_By_Statement(utility::TBROWSERSTATE& state, const RowEdit& edit, const Operation& operation);

} // namespace nrstruct_sql
