// One change to one row of a page, and the two ways to make it in the database.
//
// Both ways commit if the connection commits by itself (`auto_commit`), and undo an edit that fails. Failures are reported. The
// thread's last SQL error is the error text for the requester.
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

// Puts a successful update or delete into the page, because the page may be sent again without being fetched. Both ways call
// this.
void Show_Edit(global::TUNIVAL& page, const RowEdit& edit);

// --- through the cursor, which stands on a page with rows (cursor_edit.cpp)

// The edit fails if somebody else has changed or deleted the row since it was fetched. Afterwards, the row's buffers contain
// the new values; an insert uses the buffers of the first row.
bool PositionedUpdate(utility::TBROWSERSTATE& state, const RowEdit& edit, const Operation& operation);
bool PositionedDelete(utility::TBROWSERSTATE& state, const RowEdit& edit, const Operation& operation);
bool PositionedInsert(utility::TBROWSERSTATE& state, const RowEdit& edit, const Operation& operation);

// --- by a statement of its own (statement_edit.cpp)

// The statement finds the row by the keys that the page shows or, without keys, by all its values. It must find exactly one
// row. The edit is noted in the state.
bool Edit_By_Statement(utility::TBROWSERSTATE& state, const RowEdit& edit, const Operation& operation);

} // namespace nrstruct_sql
