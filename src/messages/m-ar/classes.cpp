#include "messages/m-ar/classes.h"

#include "messages/core/class_registry.h"

namespace m::ar {

void register_classes() {}

} // namespace m::ar
