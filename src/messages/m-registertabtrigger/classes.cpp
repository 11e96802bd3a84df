#include "messages/m-registertabtrigger/classes.h"

#include "messages/core/class_registry.h"

namespace m::registertabtrigger {

void register_classes() {}

} // namespace m::registertabtrigger
