#include "messages/m-d/classes.h"

#include "messages/core/class_registry.h"

namespace m::d {

void register_classes() {}

} // namespace m::d
