#include "messages/m-o/objects.h"

#include "messages/core/class_registry.h"

namespace m::o {

void register_objects() {
    using namespace messages;
    register_class(entry<COBJOPENSPEC>("M.O.COBJOPENSPEC"));
    register_class(entry<COBJOPENEXTRA>("M.O.COBJOPENEXTRA"));
    register_class(entry<COBJAPPMODALOPENINFO>("M.O.COBJAPPMODALOPENINFO"));
    register_class(entry<COBJEDIT>("M.O.COBJEDIT"));
    register_class(entry<COBJIMPORT>("M.O.COBJIMPORT"));
    register_class(entry<COBJCREATENEW>("M.O.COBJCREATENEW"));
    register_class(entry<COBJCHANGEDEF>("M.O.COBJCHANGEDEF"));
    register_class(entry<COBJSAVEAS>("M.O.COBJSAVEAS"));
    register_class(entry<COBJECTRENAME>("M.O.COBJECTRENAME"));
    register_class(entry<COBJECTDELETEONSBS>("M.O.COBJECTDELETEONSBS"));
    register_class(entry<COBJECTCLOSEANS>("M.O.COBJECTCLOSEANS"));
    register_class(entry<CCOPYOBJECT>("M.O.CCOPYOBJECT"));
    register_class(entry<CCOPYOBJECTHS>("M.O.CCOPYOBJECTHS"));
    register_class(entry<CCOPYOBJECTANS>("M.O.CCOPYOBJECTANS"));
    register_class(entry<CREDIM>("M.O.CREDIM"));
}

} // namespace m::o
