#include "messages/m-x/classes.h"

#include "messages/core/class_registry.h"

namespace m::x {

void register_classes() {}

} // namespace m::x
