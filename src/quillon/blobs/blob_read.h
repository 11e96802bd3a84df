// Reading a BLOB, whole or block by block.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <vector>

#include "quillon/blobs/blob_column.h"

namespace nrstruct_sql {

struct TBLOBREADING {
    using Block = std::vector<std::uint8_t>;

    const TBLOBPLACE& place;
    std::size_t block_size = 0; // 0: the BLOB is read whole
    // Gets each full block, and then a shorter one, which may be empty: also of a NULL, and when the reading fails half-way. It
    // may do what it likes with the block. False: nobody wants the rest.
    std::function<bool(Block& block)> send_block = {};
};

struct TREADBLOB {
    std::vector<std::uint8_t> data = {}; // of a BLOB that was read whole
    bool is_null = false;
    bool success = false;
};

// That of the first row that the condition selects. Failures are reported, but not that there is no such row or that the rest
// was not wanted.
TREADBLOB ReadBlob(const TBLOBREADING& reading, TDBCONNECTION& connection, const Caller& caller);

} // namespace nrstruct_sql
