#include "messages/m-ar/classes.h"

#include "messages/core/class_registry.h"
#include "messages/m-ar/archives.h"

namespace m::ar {

void register_classes() {
    using namespace messages;
    register_class(entry<CABORTTRANSACTION>("M.AR.CABORTTRANSACTION"));
    register_class(entry<CBROWSERQ>("M.AR.CBROWSERQ"));
    register_class(entry<CBROWSEDATA>("M.AR.CBROWSEDATA"));
    register_class(entry<CINSERTVALUES>("M.AR.CINSERTVALUES"));
    register_class(entry<CDELETEDATA>("M.AR.CDELETEDATA"));
    register_class(entry<CHANDMADEVALUE>("M.AR.CHANDMADEVALUE"));
    register_class(entry<CGETARCHOBJID>("M.AR.CGETARCHOBJID"));
    register_class(entry<CCALCARCHEXPRRQ>("M.AR.CCALCARCHEXPRRQ"));
    register_class(entry<CCALCSTATFUNCTIONRQ>("M.AR.CCALCSTATFUNCTIONRQ"));
    register_class(entry<CCALCSTATONDEMANDRQ>("M.AR.CCALCSTATONDEMANDRQ"));
}

} // namespace m::ar
