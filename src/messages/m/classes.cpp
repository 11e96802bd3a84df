#include "messages/m/classes.h"

#include "messages/core/class_registry.h"
#include "messages/m/roots.h"

namespace m {

void register_classes() {
    using namespace messages;
    register_class(entry<CMESSAGE>("M.CMESSAGE"));
    register_class(entry<CUSERMESS>("M.CUSERMESS"));
    register_class(entry<CTRANSSTATUS>("M.CTRANSSTATUS"));
    register_class(entry<COBJDESCRIPT>("M.COBJDESCRIPT"));
    register_class(entry<CIDOBJECT>("M.CIDOBJECT"));
}

} // namespace m
