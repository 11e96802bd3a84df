// Finds the object in this process that waits for the answers to a request.
//
// Before the request is sent, the object is added to a table, and its key is written into the header of the request. The peer
// copies the key into its answers, so the object can be found again.
#pragma once

#include <memory>

#include "foundation/containers/data_store.h"

namespace datastore::client {

// Any thread may call these functions. The table keeps the object alive until its key is removed.
TKEY Add_Trans(std::shared_ptr<CDSBASE> object);

// Returns null for an empty key, for a key of another process, and if the object has been removed.
std::shared_ptr<CDSBASE> Find_Trans(TKEY key);
// Like `Find_Trans`, but throws E_NULL_KEY for an empty key.
std::shared_ptr<CDSBASE> Lookup_Trans(TKEY key);

// Throws E_NULL_KEY for an empty key, E_FOREIGN_KEY for a key of another process, and E_FASTSET_NOT_FOUND if the object has
// been removed before.
void Remove_Trans(TKEY key);

} // namespace datastore::client
