#include "messages/m_j/classes.h"

#include "messages/core/class_registry.h"

namespace m_j {

void register_classes() {}

} // namespace m_j
