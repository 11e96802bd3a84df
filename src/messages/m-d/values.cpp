#include "messages/m-d/values.h"

#include "messages/core/class_registry.h"

namespace m::d {

void register_values() {
    using namespace messages;
    register_class(entry<CARCHIVMSG>("M.D.CARCHIVMSG"));
    register_class(entry<CCALCMSG>("M.D.CCALCMSG"));
    register_class(entry<COBJUSERVAR>("M.D.COBJUSERVAR"));
}

} // namespace m::d
