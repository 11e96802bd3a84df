#include "messages/m-ping/classes.h"

#include "messages/core/class_registry.h"
#include "messages/m-ping/ping.h"

namespace m::ping {

void register_classes() {
    using namespace messages;
    register_class(entry<CPING>("M.PING.CPING"));
    register_class(entry<CPINGUNI>("M.PING.CPINGUNI"));
}

} // namespace m::ping
