#include "messages/m-o/files.h"

#include "messages/core/class_registry.h"

namespace m::o {

void register_files() {
    using namespace messages;
    register_class(entry<CGETFILE>("M.O.CGETFILE"));
    register_class(entry<CGETFILEANS>("M.O.CGETFILEANS"));
    register_class(entry<CSERVERSETFILEBEGIN>("M.O.CSERVERSETFILEBEGIN"));
    register_class(entry<CSERVERSETFILEDATA>("M.O.CSERVERSETFILEDATA"));
    register_class(entry<CSERVERSETFILEDATAANS>("M.O.CSERVERSETFILEDATAANS"));
    register_class(entry<CSETEXPSUBDIRONSBS>("M.O.CSETEXPSUBDIRONSBS"));
}

} // namespace m::o
