// Requests of this process whose answers are for one particular object.
//
// The object is entered before the request is sent, and its key stands in the request's header. The peer copies it into its
// answers, by which the object is found again.
#pragma once

#include <memory>

#include "foundation/containers/data_store.h"

namespace datastore::client {

// Any thread may call these. The table holds the object until its key is removed.
TKEY Add_Trans(std::shared_ptr<CDSBASE> object);

// Null for no key, for the key of another process, and when the object is gone.
std::shared_ptr<CDSBASE> Find_Trans(TKEY key);
// The same, but no key is E_NULL_KEY.
std::shared_ptr<CDSBASE> Lookup_Trans(TKEY key);

// E_NULL_KEY for no key, E_FOREIGN_KEY for that of another process, E_FASTSET_NOT_FOUND when the object is gone.
void Remove_Trans(TKEY key);

} // namespace datastore::client
