#include "messages/m-d/modules.h"

#include "messages/core/class_registry.h"

namespace m::d {

void register_modules() {
    using namespace messages;
    register_class(entry<CAPPMODULEDATAMSG>("M.D.CAPPMODULEDATAMSG"));
    register_class(entry<CGETALLAPPMODULESDATA>("M.D.CGETALLAPPMODULESDATA"));
    register_class(entry<CQRLINTERFACEDATAMSG>("M.D.CQRLINTERFACEDATAMSG"));
    register_class(entry<CEXTFNCTMSG>("M.D.CEXTFNCTMSG"));
    register_class(entry<CGETEXTFNCTDATA>("M.D.CGETEXTFNCTDATA"));
    register_class(entry<CDISABLEEXTFNCT>("M.D.CDISABLEEXTFNCT"));
}

} // namespace m::d
