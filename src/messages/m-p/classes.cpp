#include "messages/m-p/classes.h"

#include "messages/core/class_registry.h"
#include "messages/m-p/pictures.h"

namespace m::p {

void register_classes() {
    using namespace messages;
    register_class(entry<COBJOPENPICTHEADER>("M.P.COBJOPENPICTHEADER"));
    register_class(entry<CLISTOFDISPLAYDATA>("M.P.CLISTOFDISPLAYDATA"));
    register_class(entry<CLISTOFCONTROLDATA>("M.P.CLISTOFCONTROLDATA"));
    register_class(entry<CLISTOFPALDATA>("M.P.CLISTOFPALDATA"));
    register_class(entry<CLISTOFBMPPALDATA>("M.P.CLISTOFBMPPALDATA"));
    register_class(entry<CLISTOFEXTPALDATA>("M.P.CLISTOFEXTPALDATA"));
    register_class(entry<CLISTOFSTYLEDATA>("M.P.CLISTOFSTYLEDATA"));
    register_class(entry<CLISTOFDYNAMICDATA>("M.P.CLISTOFDYNAMICDATA"));
    register_class(entry<CLISTOFBMPDATA>("M.P.CLISTOFBMPDATA"));
    register_class(entry<COBJOPENPICTUREDATABIN>("M.P.COBJOPENPICTUREDATABIN"));
    register_class(entry<COBJOPENPRISTROJEDATABIN>("M.P.COBJOPENPRISTROJEDATABIN"));
    register_class(entry<COBJOPENPICTALLDATA>("M.P.COBJOPENPICTALLDATA"));
    register_class(entry<COBJOPENPICTEND>("M.P.COBJOPENPICTEND"));
    register_class(entry<CPICTB1DLIVE>("M.P.CPICTB1DLIVE"));
    register_class(entry<CEVENTDATA>("M.P.CEVENTDATA"));
}

} // namespace m::p
