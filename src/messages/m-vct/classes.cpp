#include "messages/m-vct/classes.h"

#include "messages/core/class_registry.h"

namespace m::vct {

void register_classes() {}

} // namespace m::vct
