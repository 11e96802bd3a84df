#include "messages/m-vct/classes.h"

#include "messages/core/class_registry.h"
#include "messages/m-vct/management_console.h"

namespace m::vct {

void register_classes() {
    using namespace messages;
    register_class(entry<CGETSUPPORTEDCOMANDS>("M.VCT.CGETSUPPORTEDCOMANDS"));
    register_class(entry<CSUPPORTEDCOMMANDS>("M.VCT.CSUPPORTEDCOMMANDS"));
    register_class(entry<CGETREGISTEREDDEBUGINFO>("M.VCT.CGETREGISTEREDDEBUGINFO"));
    register_class(entry<CRESPREGISTEREDDEBUGINFO>("M.VCT.CRESPREGISTEREDDEBUGINFO"));
    register_class(entry<CDM_RTI_GETRTIPS>("M.VCT.CDM_RTI_GETRTIPS"));
    register_class(entry<CDM_RTI_REGISTEREDRTIPS>("M.VCT.CDM_RTI_REGISTEREDRTIPS"));
    register_class(entry<CDM_RTICMDRQ>("M.VCT.CDM_RTICMDRQ"));
    register_class(entry<CDM_RTICMDRESP>("M.VCT.CDM_RTICMDRESP"));
}

} // namespace m::vct
