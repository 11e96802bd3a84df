#include "messages/m-opi/classes.h"

#include "messages/core/class_registry.h"
#include "messages/m-opi/operator_client.h"

namespace m::opi {

void register_classes() {
    using namespace messages;
    register_class(entry<CCHANGEPASSWORD>("M.OPI.CCHANGEPASSWORD"));
    register_class(entry<CCHANGEPASSWORDONSBS>("M.OPI.CCHANGEPASSWORDONSBS"));
    register_class(entry<CCHANGEPASSWORDSTATUS>("M.OPI.CCHANGEPASSWORDSTATUS"));
    register_class(entry<CQUERYMSG>("M.OPI.CQUERYMSG"));
    register_class(entry<CANSQUERYMSG>("M.OPI.CANSQUERYMSG"));
    register_class(entry<CCHANGEUSERSETTINGS>("M.OPI.CCHANGEUSERSETTINGS"));
    register_class(entry<CCHANGEMACROS>("M.OPI.CCHANGEMACROS"));
    register_class(entry<CSTARTTIMEOUTMSG>("M.OPI.CSTARTTIMEOUTMSG"));
    register_class(entry<CSETFOCUS>("M.OPI.CSETFOCUS"));
    register_class(entry<CGRREPORTDATA>("M.OPI.CGRREPORTDATA"));
    register_class(entry<CDIALOGMSG>("M.OPI.CDIALOGMSG"));
}

} // namespace m::opi
