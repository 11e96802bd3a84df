#include "messages/m-o/classes.h"

#include "messages/core/class_registry.h"

namespace m::o {

void register_classes() {}

} // namespace m::o
