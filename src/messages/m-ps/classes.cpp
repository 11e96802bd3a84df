#include "messages/m-ps/classes.h"

#include "messages/core/class_registry.h"

namespace m::ps {

void register_classes() {}

} // namespace m::ps
