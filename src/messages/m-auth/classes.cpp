#include "messages/m-auth/classes.h"

#include "messages/core/class_registry.h"

namespace m::auth {

void register_classes() {}

} // namespace m::auth
