#include "messages/m-qrl_rpc/classes.h"

#include "messages/core/class_registry.h"

namespace m::qrl_rpc {

void register_classes() {}

} // namespace m::qrl_rpc
