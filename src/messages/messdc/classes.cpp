#include "messages/messdc/classes.h"

#include "messages/core/class_registry.h"

namespace messdc {

void register_classes() {}

} // namespace messdc
