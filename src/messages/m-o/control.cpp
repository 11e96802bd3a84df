#include "messages/m-o/control.h"

#include "foundation/text/numbers/image.h"
#include "messages/core/class_registry.h"

namespace m::o {

std::string COPENEVENTRQ::Image() const {
    std::string text = CMESSAGE::Image() + " [TID=" + number::image(TID) + "] onProcess=" + number::image(onProcess) +
                       " objToOpen=" + number::image(objToOpen) + " instanceToOpen=" + number::image(instanceToOpen);
    return text.append(" bLocal=").append(boolean::image(bLocal)).append(" bIsUnit=").append(boolean::image(bIsUnit));
}

void register_control() {
    using namespace messages;
    register_class(entry<COPENEVENTRQ>("M.O.COPENEVENTRQ"));
    register_class(entry<COPENEVENT>("M.O.COPENEVENT"));
    register_class(entry<COPENEVENTERR>("M.O.COPENEVENTERR"));
    register_class(entry<CSTARTEVENTMSG>("M.O.CSTARTEVENTMSG"));
    register_class(entry<CALARMCTRLMSG>("M.O.CALARMCTRLMSG"));
    register_class(entry<CCHANGEACK>("M.O.CCHANGEACK"));
    register_class(entry<CSTCTRLMSG>("M.O.CSTCTRLMSG"));
    register_class(entry<CSWITCHINPROGRESS>("M.O.CSWITCHINPROGRESS"));
    register_class(entry<CCREATETRANSRQ>("M.O.CCREATETRANSRQ"));
    register_class(entry<CCREATETRANSANS>("M.O.CCREATETRANSANS"));
    register_class(entry<COLDVALCOMMIT>("M.O.COLDVALCOMMIT"));
    register_class(entry<COLDVALCOMMITTRANS>("M.O.COLDVALCOMMITTRANS"));
    register_class(entry<CREMOBJ_GETOLDVAL>("M.O.CREMOBJ_GETOLDVAL"));
    register_class(entry<CGETACCESSLEVEL>("M.O.CGETACCESSLEVEL"));
    register_class(entry<CISGUARDEDBYUSER>("M.O.CISGUARDEDBYUSER"));
    register_class(entry<CGETGROUPSMEMEBERSHIP>("M.O.CGETGROUPSMEMEBERSHIP"));
    register_class(entry<CANONYMIZEUSER>("M.O.CANONYMIZEUSER"));
    register_class(entry<CANONYMIZEUSER_INFO>("M.O.CANONYMIZEUSER_INFO"));
}

} // namespace m::o
