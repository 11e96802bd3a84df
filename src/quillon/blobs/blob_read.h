// Reads a BLOB, as a whole or block by block.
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
    // Receives each full block, and then a last one that is shorter and may be empty. There is a last block also for a NULL,
    // and when the reading fails half-way. The function may change the block. It returns false if the rest is not wanted.
    std::function<bool(Block& block)> send_block = {};
};

struct TREADBLOB {
    std::vector<std::uint8_t> data = {}; // of a BLOB that was read whole
    bool is_null = false;
    bool success = false;
};

// Reads the BLOB of the first row that the condition selects. Failures are reported. It is no failure if there is no such row,
// or if the rest was not wanted.
TREADBLOB ReadBlob(const TBLOBREADING& reading, TDBCONNECTION& connection, const Caller& caller);

} // namespace nrstruct_sql
