#include "messages/messdc/classes.h"

#include "messages/core/class_registry.h"
#include "messages/messdc/connection_control.h"
#include "messages/messdc/remote_console.h"

namespace messdc {

void register_classes() {
    using namespace messages;
    register_class(entry<CDM>("MESSDC.CDM"));
    register_class(entry<CDCDISCONNECT>("MESSDC.CDCDISCONNECT"));
    register_class(entry<CMSGDC_STARTLISTEN_REQUEST>("MESSDC.CMSGDC_STARTLISTEN_REQUEST"));
    register_class(entry<CMSGDC_STARTLISTEN_RESPONSE>("MESSDC.CMSGDC_STARTLISTEN_RESPONSE"));
    register_class(entry<CMSGDC_CONNECT_REQUEST>("MESSDC.CMSGDC_CONNECT_REQUEST"));
    register_class(entry<CMSGDC_CONNECT_RESP>("MESSDC.CMSGDC_CONNECT_RESP"));
    register_class(entry<evv::CCONOSTART2>("MESSDC.EVV.CCONOSTART2"));
    register_class(entry<evv::CDMCONOENTRY>("MESSDC.EVV.CDMCONOENTRY"));
}

} // namespace messdc
