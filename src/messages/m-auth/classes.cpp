#include "messages/m-auth/classes.h"

#include "messages/core/class_registry.h"
#include "messages/m-auth/auth.h"

namespace m::auth {

void register_classes() {
    using namespace messages;
    register_class(entry<CAUTHMSG>("M.AUTH.CAUTHMSG"));
    register_class(entry<CAUTHUSERMSG>("M.AUTH.CAUTHUSERMSG"));
}

} // namespace m::auth
