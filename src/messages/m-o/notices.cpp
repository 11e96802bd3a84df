#include "messages/m-o/notices.h"

#include "messages/core/class_registry.h"

namespace m::o {

void register_notices() {
    using namespace messages;
    register_class(entry<CSENDCHILDRENMSG>("M.O.CSENDCHILDRENMSG"));
    register_class(entry<CITISALLMSG>("M.O.CITISALLMSG"));
    register_class(entry<CNEWSTATUS>("M.O.CNEWSTATUS"));
    register_class(entry<COBJECTDELETE>("M.O.COBJECTDELETE"));
    register_class(entry<COBJECTCLOSE>("M.O.COBJECTCLOSE"));
    register_class(entry<CPROCESCTRLMSG>("M.O.CPROCESCTRLMSG"));
    register_class(entry<COBJOPENSTD>("M.O.COBJOPENSTD"));
    register_class(entry<COBJOPENRESP>("M.O.COBJOPENRESP"));
    register_class(entry<CERRCODERESP>("M.O.CERRCODERESP"));
}

} // namespace m::o
