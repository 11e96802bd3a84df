#include "messages/m-d/points.h"

#include "messages/core/class_registry.h"

namespace m::d {

void register_points() {
    using namespace messages;
    register_class(entry<CPOINTMSG>("M.D.CPOINTMSG"));
    register_class(entry<CSTATIONMSG>("M.D.CSTATIONMSG"));
    register_class(entry<CLINEMSG>("M.D.CLINEMSG"));
    register_class(entry<CPROCESMSG>("M.D.CPROCESMSG"));
    register_class(entry<CREMOBJMSG>("M.D.CREMOBJMSG"));
    register_class(entry<CSWITCHMSG>("M.D.CSWITCHMSG"));
    register_class(entry<CGETVALIDPROTMSG>("M.D.CGETVALIDPROTMSG"));
    register_class(entry<CVALIDPROTMSG>("M.D.CVALIDPROTMSG"));
}

} // namespace m::d
