// The row blocks of the database answers: a record as a block of bytes, which other processes decode.
#pragma once

#include "foundation/containers/blob.h"
#include "values/global/value.h"

namespace global::qln {

struct CBLOB_DBVAL : controlledblob::CBLOB {
    // The cells of whole rows, the record's word, columns and time; the empty block for a value that is no record. Of a cell
    // only kind, `VALID` and payload are kept. A cell of a kind other than `BO`, `INT`, `RE`, `TMA`, `TMR` and `TXT` is a
    // program error that names the kind and the cell.
    static CBLOB_DBVAL Set_Value(const TUNIVAL& value);

    // The record in a block. The block's time is that of every cell, not of the record. What the form does not allow fails: an
    // END_ERROR for a block that is too short, also for a null one, a program error as above, ARRAY_INDEX_ERROR for a negative
    // number of columns, else a range error.
    TUNIVAL Get_Value() const;

    bool operator==(const CBLOB_DBVAL&) const = default;
};

} // namespace global::qln
