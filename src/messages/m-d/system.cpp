#include "messages/m-d/system.h"

#include "messages/core/class_registry.h"

namespace m::d {

void register_system() {
    using namespace messages;
    register_class(entry<CKALENDARMSG>("M.D.CKALENDARMSG"));
    register_class(entry<CDAYTYPEMSG>("M.D.CDAYTYPEMSG"));
    register_class(entry<CTOPOLOGYMSG>("M.D.CTOPOLOGYMSG"));
    register_class(entry<COPIMENUMSG>("M.D.COPIMENUMSG"));
    register_class(entry<CSHOWMASKMSG>("M.D.CSHOWMASKMSG"));
    register_class(entry<CTCJOBSMSG>("M.D.CTCJOBSMSG"));
    register_class(entry<CTPLERRLIST>("M.D.CTPLERRLIST"));
}

} // namespace m::d
