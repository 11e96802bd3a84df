#include "messages/m-opi/classes.h"

#include "messages/core/class_registry.h"

namespace m::opi {

void register_classes() {}

} // namespace m::opi
