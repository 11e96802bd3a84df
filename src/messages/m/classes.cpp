#include "messages/m/classes.h"

#include "messages/core/class_registry.h"
#include "messages/m/commands.h"
#include "messages/m/connection.h"
#include "messages/m/control.h"
#include "messages/m/logon.h"
#include "messages/m/notices.h"
#include "messages/m/roots.h"

namespace m {

void register_classes() {
    using namespace messages;
    register_class(entry<CMESSAGE>("M.CMESSAGE"));
    register_class(entry<CUSERMESS>("M.CUSERMESS"));
    register_class(entry<CTRANSSTATUS>("M.CTRANSSTATUS"));
    register_class(entry<COBJDESCRIPT>("M.COBJDESCRIPT"));
    register_class(entry<CIDOBJECT>("M.CIDOBJECT"));
    register_class(entry<CCOMMANDMESS>("M.CCOMMANDMESS"));
    register_class(entry<CSETDEBUGINFO>("M.CSETDEBUGINFO"));
    register_class(entry<CTRANSANSWER>("M.CTRANSANSWER"));
    register_class(entry<CTRANSENDWITHUNIVAL>("M.CTRANSENDWITHUNIVAL"));
    register_class(entry<CCONNECTMESS>("M.CCONNECTMESS"));
    register_class(entry<CANSCONNECT>("M.CANSCONNECT"));
    register_class(entry<CANSCONNECTRESULT>("M.CANSCONNECTRESULT"));
    register_class(entry<CDISCONNECT>("M.CDISCONNECT"));
    register_class(entry<CCLIENTINFO>("M.CCLIENTINFO"));
    register_class(entry<CPREVLOGCONTENT>("M.CPREVLOGCONTENT"));
    register_class(entry<CCLIENTMODE>("M.CCLIENTMODE"));
    register_class(entry<WD>("M.WD"));
    register_class(entry<CCHANGERDSTATUS>("M.CCHANGERDSTATUS"));
    register_class(entry<CRDSTARTTIME>("M.CRDSTARTTIME"));
    register_class(entry<CIPCCONNECTINFO>("M.CIPCCONNECTINFO"));
    register_class(entry<CINTERNALPING>("M.CINTERNALPING"));
    register_class(entry<CRLYLOSTCONNECTTOKERNEL>("M.CRLYLOSTCONNECTTOKERNEL"));
    register_class(entry<CPACKEDMESS>("M.CPACKEDMESS"));
    register_class(entry<CTRANSABORT>("M.CTRANSABORT"));
    register_class(entry<CUNIVERSALMESSAGE>("M.CUNIVERSALMESSAGE"));
    register_class(entry<CANSLOGON>("M.CANSLOGON"));
    register_class(entry<CLOGONONHSMESS>("M.CLOGONONHSMESS"));
    register_class(entry<CLOGOFFONHSMESS>("M.CLOGOFFONHSMESS"));
    register_class(entry<CLOGOFFMESS>("M.CLOGOFFMESS"));
    register_class(entry<CPASSWORDEXPIREDWARNING>("M.CPASSWORDEXPIREDWARNING"));
    register_class(entry<CIMPERSONATE>("M.CIMPERSONATE"));
    register_class(entry<CIMPERSONATEANS>("M.CIMPERSONATEANS"));
    register_class(entry<CSENDALLVALUE>("M.CSENDALLVALUE"));
    register_class(entry<CSENDALLCHILDVALUE>("M.CSENDALLCHILDVALUE"));
    register_class(entry<CALLCHILDVALUEDONE>("M.CALLCHILDVALUEDONE"));
    register_class(entry<CSYNCHRORQ>("M.CSYNCHRORQ"));
    register_class(entry<CSYNCHRODONE>("M.CSYNCHRODONE"));
    register_class(entry<CPREPAREFORSUSPENDRQ>("M.CPREPAREFORSUSPENDRQ"));
    register_class(entry<CPREPAREFORSUSPENDANS>("M.CPREPAREFORSUSPENDANS"));
    register_class(entry<CBROADCASTMSG>("M.CBROADCASTMSG"));
    register_class(entry<CBROADCASTKERNELSTOPWARNINGMSG>("M.CBROADCASTKERNELSTOPWARNINGMSG"));
    register_class(entry<CBROADCASTARCHIVEDISKUSAGEWARNINGMSG>("M.CBROADCASTARCHIVEDISKUSAGEWARNINGMSG"));
    register_class(entry<CKV_ARR_MSG>("M.CKV_ARR_MSG"));
    register_class(entry<CTRANSINFODESC>("M.CTRANSINFODESC"));
    register_class(entry<CTRANSINFOTRACEBACK>("M.CTRANSINFOTRACEBACK"));
    register_class(entry<COBJGROUPMEMBERSHIP>("M.COBJGROUPMEMBERSHIP"));
}

} // namespace m
