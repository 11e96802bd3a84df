#include "messages/m-d/events.h"

#include "messages/core/class_registry.h"

namespace m::d {

void register_events() {
    using namespace messages;
    register_class(entry<CEVENTMSG>("M.D.CEVENTMSG"));
    register_class(entry<CALARMMSG>("M.D.CALARMMSG"));
    register_class(entry<CEVENTENDMSG>("M.D.CEVENTENDMSG"));
    register_class(entry<CGETEVENTSCRIPT_FINDTODO>("M.D.CGETEVENTSCRIPT_FINDTODO"));
    register_class(entry<CPOSTEVENTSCRIPT_FINDTODO>("M.D.CPOSTEVENTSCRIPT_FINDTODO"));
    register_class(entry<CLOGGROUPMSG>("M.D.CLOGGROUPMSG"));
    register_class(entry<CLOGGROUPCHANGEMSG>("M.D.CLOGGROUPCHANGEMSG"));
    register_class(entry<CLOGDEFDATA>("M.D.CLOGDEFDATA"));
    register_class(entry<CEDITLOGDEFDATA>("M.D.CEDITLOGDEFDATA"));
}

} // namespace m::d
