#include "messages/m-ping/classes.h"

#include "messages/core/class_registry.h"

namespace m::ping {

void register_classes() {}

} // namespace m::ping
