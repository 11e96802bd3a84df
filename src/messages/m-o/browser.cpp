#include "messages/m-o/browser.h"

#include "messages/core/class_registry.h"

namespace m::o {

void register_browser() {
    using namespace messages;
    register_class(entry<CGETDBP>("M.O.CGETDBP"));
    register_class(entry<CDBPCTRL>("M.O.CDBPCTRL"));
    register_class(entry<CCHANGEBROWSERAUTOREFRESH>("M.O.CCHANGEBROWSERAUTOREFRESH"));
}

} // namespace m::o
