#include "messages/m-d/structures.h"

#include "messages/core/class_registry.h"

namespace m::d {

void register_structures() {
    using namespace messages;
    register_class(entry<CSTRUCTMSG>("M.D.CSTRUCTMSG"));
    register_class(entry<CGETSTRUCTSDEFDATA>("M.D.CGETSTRUCTSDEFDATA"));
    register_class(entry<CSTRUCTSDEFDATAEND>("M.D.CSTRUCTSDEFDATAEND"));
    register_class(entry<CGETSTRUCTSDEFJAVADATA>("M.D.CGETSTRUCTSDEFJAVADATA"));
    register_class(entry<CRECORDMSG>("M.D.CRECORDMSG"));
    register_class(entry<CARRAYMSG>("M.D.CARRAYMSG"));
}

} // namespace m::d
