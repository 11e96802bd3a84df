#include "messages/m-l/classes.h"

#include "messages/core/class_registry.h"

namespace m::l {

void register_classes() {}

} // namespace m::l
