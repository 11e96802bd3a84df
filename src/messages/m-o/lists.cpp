#include "messages/m-o/lists.h"

#include "messages/core/class_registry.h"

namespace m::o {

void register_lists() {
    using namespace messages;
    register_class(entry<CCONNECTLISTREQ>("M.O.CCONNECTLISTREQ"));
    register_class(entry<CCONNECTLIST>("M.O.CCONNECTLIST"));
    register_class(entry<CINDIRECTLISTREQ>("M.O.CINDIRECTLISTREQ"));
    register_class(entry<CINDIRECTLIST>("M.O.CINDIRECTLIST"));
    register_class(entry<CREFERENCELIST>("M.O.CREFERENCELIST"));
}

} // namespace m::o
