#include "messages/m-p/classes.h"

#include "messages/core/class_registry.h"

namespace m::p {

void register_classes() {}

} // namespace m::p
