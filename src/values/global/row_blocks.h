// The row blocks in the answers to database requests. A row block is a record as a block of bytes, which other processes
// decode.
#pragma once

#include "foundation/containers/blob.h"
#include "values/global/value.h"

namespace global::qln {

struct CBLOB_DBVAL : controlledblob::CBLOB {
    // Makes a block from the complete rows of a record, and its word, number of columns and time. A value that is not a record
    // gives an empty block. Only the kind, the `VALID` flag and the payload of a cell are stored. A cell of a kind other than
    // `BO`, `INT`, `RE`, `TMA`, `TMR` and `TXT` throws a program error that names the kind and the cell.
    static CBLOB_DBVAL Set_Value(const TUNIVAL& value);

    // Returns the record in a block. The time of the block becomes the time of every cell, not of the record. Throws END_ERROR
    // if the block is too short or null, a program error for a cell of another kind (see above), ARRAY_INDEX_ERROR for a
    // negative number of columns, and a range error for all other faults.
    TUNIVAL Get_Value() const;

    bool operator==(const CBLOB_DBVAL&) const = default;
};

} // namespace global::qln
