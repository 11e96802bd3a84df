#include "messages/m-bcast/classes.h"

#include "messages/core/class_registry.h"

namespace m::bcast {

void register_classes() {}

} // namespace m::bcast
