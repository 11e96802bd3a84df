#include "messages/m-o/information.h"

#include "messages/core/class_registry.h"

namespace m::o {

void register_information() {
    using namespace messages;
    register_class(entry<CGETBASOBJINFO>("M.O.CGETBASOBJINFO"));
    register_class(entry<CSENDBASOBJINFO>("M.O.CSENDBASOBJINFO"));
    register_class(entry<CGETOBJINFO>("M.O.CGETOBJINFO"));
    register_class(entry<COBJECTINFO>("M.O.COBJECTINFO"));
    register_class(entry<CCHANGESVGEOMETRY>("M.O.CCHANGESVGEOMETRY"));
    register_class(entry<CGET_TOBJITEMDATA>("M.O.CGET_TOBJITEMDATA"));
    register_class(entry<CGET_TOBJITEMDATA_ANS>("M.O.CGET_TOBJITEMDATA_ANS"));
    register_class(entry<CISOBJECTUSED>("M.O.CISOBJECTUSED"));
    register_class(entry<COBJECTUSE>("M.O.COBJECTUSE"));
    register_class(entry<CGETPOINTADRRQ>("M.O.CGETPOINTADRRQ"));
    register_class(entry<CGETPOINTADRANS>("M.O.CGETPOINTADRANS"));
    register_class(entry<CGETROWDESCRIPT>("M.O.CGETROWDESCRIPT"));
    register_class(entry<CGETROWDESCRIPT_ANS>("M.O.CGETROWDESCRIPT_ANS"));
    register_class(entry<COPENCLOSEROW>("M.O.COPENCLOSEROW"));
    register_class(entry<CCREATERELEASESTRING>("M.O.CCREATERELEASESTRING"));
}

} // namespace m::o
