// Replaces a BLOB.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "platform/files/nameless_file.h"
#include "quillon/blobs/blob_column.h"

namespace nrstruct_sql {

// The new content. The first of these members that is set counts.
struct TNEWBLOB {
    bool is_null = false;
    const platform::NamelessFile* file = nullptr;
    std::span<const std::uint8_t> bytes = {};

    std::size_t piece_size = 0; // in which a file goes to the driver; never more than 1 MiB
};

// Replaces the BLOB in all rows that the condition selects. A condition of keys must find a row. Commits if the connection does
// that by itself. After a failure, which is reported, the old BLOB is still there.
bool UpdateBlob(const TBLOBPLACE& place, const TNEWBLOB& blob, TDBCONNECTION& connection, const Caller& caller);

} // namespace nrstruct_sql
