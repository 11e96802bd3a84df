#include "messages/m-db/classes.h"

#include "messages/core/class_registry.h"

namespace m::db {

void register_classes() {}

} // namespace m::db
