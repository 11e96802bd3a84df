#include "messages/m-log/classes.h"

#include "messages/core/class_registry.h"

namespace m::log {

void register_classes() {}

} // namespace m::log
