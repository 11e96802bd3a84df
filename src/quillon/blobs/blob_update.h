// Replacing a BLOB.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "platform/files/nameless_file.h"
#include "quillon/blobs/blob_column.h"

namespace nrstruct_sql {

// The first of these that is there counts.
struct TNEWBLOB {
    bool is_null = false;
    const platform::NamelessFile* file = nullptr;
    std::span<const std::uint8_t> bytes = {};

    std::size_t piece_size = 0; // in which a file goes to the driver; never more than 1 MiB
};

// In all rows that the condition selects; with keys there must be one. It commits where the connection does that by itself. A
// failure is reported, and leaves the old BLOB.
bool UpdateBlob(const TBLOBPLACE& place, const TNEWBLOB& blob, TDBCONNECTION& connection, const Caller& caller);

} // namespace nrstruct_sql
