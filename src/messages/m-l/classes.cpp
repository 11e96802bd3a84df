#include "messages/m-l/classes.h"

#include "messages/core/class_registry.h"
#include "messages/m-l/lists.h"

namespace m::l {

void register_classes() {
    using namespace messages;
    register_class(entry<CGETLISTMSG>("M.L.CGETLISTMSG"));
    register_class(entry<CLISTHEADER>("M.L.CLISTHEADER"));
    register_class(entry<CLISTDATA>("M.L.CLISTDATA"));
    register_class(entry<CLISTDATAPLUS>("M.L.CLISTDATAPLUS"));
    register_class(entry<CLISTCONTROLMSG>("M.L.CLISTCONTROLMSG"));
    register_class(entry<CALARMLIST>("M.L.CALARMLIST"));
    register_class(entry<CICQ_LIST>("M.L.CICQ_LIST"));
}

} // namespace m::l
