#include "messages/m-x/classes.h"

#include "messages/core/class_registry.h"
#include "messages/m-x/actions.h"
#include "messages/m-x/clients.h"
#include "messages/m-x/events.h"

namespace m::x {

void register_classes() {
    using namespace messages;
    register_class(entry<CLOGONUSER>("M.X.CLOGONUSER"));
    register_class(entry<CLOGOFFUSER>("M.X.CLOGOFFUSER"));
    register_class(entry<COPENEVENT>("M.X.COPENEVENT"));
    register_class(entry<COPENANDEDITEVENT>("M.X.COPENANDEDITEVENT"));
    register_class(entry<CEDITEVENT>("M.X.CEDITEVENT"));
    register_class(entry<CLOCVARNEWDEF>("M.X.CLOCVARNEWDEF"));
    register_class(entry<CGETEVENTDEF>("M.X.CGETEVENTDEF"));
    register_class(entry<CEDITACTION>("M.X.CEDITACTION"));
    register_class(entry<CEVENTWASCHANGED>("M.X.CEVENTWASCHANGED"));
    register_class(entry<CEVENTPARAMS>("M.X.CEVENTPARAMS"));
    register_class(entry<CEVENTOPENVAR>("M.X.CEVENTOPENVAR"));
    register_class(entry<CEVENTOPENPICT>("M.X.CEVENTOPENPICT"));
    register_class(entry<CSAVEPICTURE>("M.X.CSAVEPICTURE"));
    register_class(entry<CPICTURESAVEAS>("M.X.CPICTURESAVEAS"));
    register_class(entry<CEVENTOPENPICT_FORDEF>("M.X.CEVENTOPENPICT_FORDEF"));
    register_class(entry<CGETUNSUPPORTEDINTC>("M.X.CGETUNSUPPORTEDINTC"));
    register_class(entry<CUNSUPPORTEDINTC>("M.X.CUNSUPPORTEDINTC"));
    register_class(entry<CNRINPROCINITMSG>("M.X.CNRINPROCINITMSG"));
    register_class(entry<CSTARTEVENT>("M.X.CSTARTEVENT"));
    register_class(entry<CLOCNV>("M.X.CLOCNV"));
    register_class(entry<CASSIGNLOCNRREC>("M.X.CASSIGNLOCNRREC"));
    register_class(entry<CENTRYINFO>("M.X.CENTRYINFO"));
    register_class(entry<CDOACTION>("M.X.CDOACTION"));
    register_class(entry<CRUNTIMEERROR>("M.X.CRUNTIMEERROR"));
    register_class(entry<CCLOSEEVENT>("M.X.CCLOSEEVENT"));
    register_class(entry<CPICTUREOPENED>("M.X.CPICTUREOPENED"));
    register_class(entry<CPICTURECLOSED>("M.X.CPICTURECLOSED"));
    register_class(entry<CCHANGEDEFAULTLNG>("M.X.CCHANGEDEFAULTLNG"));
    register_class(entry<COPI_SETNEWOBJTOLINE>("M.X.COPI_SETNEWOBJTOLINE"));
    register_class(entry<CQUERYINDIRECT>("M.X.CQUERYINDIRECT"));
    register_class(entry<CQUERYINDIRECTS>("M.X.CQUERYINDIRECTS"));
    register_class(entry<CMAPISENDMEIL>("M.X.CMAPISENDMEIL"));
    register_class(entry<CMAPISENDMEIL_RES>("M.X.CMAPISENDMEIL_RES"));
    register_class(entry<CEDITOBJECT_CMD>("M.X.CEDITOBJECT_CMD"));
    register_class(entry<COPENTRANSPALLETE_CMD>("M.X.COPENTRANSPALLETE_CMD"));
    register_class(entry<COPENLOGDEF_CMD>("M.X.COPENLOGDEF_CMD"));
    register_class(entry<CSYSTEMTXT_CMD>("M.X.CSYSTEMTXT_CMD"));
    register_class(entry<CCREATEOBJECT_CMD>("M.X.CCREATEOBJECT_CMD"));
    register_class(entry<CCLOSEOBJECT_CMD>("M.X.CCLOSEOBJECT_CMD"));
    register_class(entry<CEV_REDIM>("M.X.CEV_REDIM"));
    register_class(entry<CEV_SNV>("M.X.CEV_SNV"));
    register_class(entry<CEV_RISNV>("M.X.CEV_RISNV"));
    register_class(entry<CEV_CASSIGNNRREC>("M.X.CEV_CASSIGNNRREC"));
    register_class(entry<CEV_CGETLOG>("M.X.CEV_CGETLOG"));
    register_class(entry<COBJECTCLOSEFROMOPIS>("M.X.COBJECTCLOSEFROMOPIS"));
    register_class(entry<COPI_GETGRAPHLINEDATA>("M.X.COPI_GETGRAPHLINEDATA"));
    register_class(entry<CKNLDISCONNECTNOTIFICATION>("M.X.CKNLDISCONNECTNOTIFICATION"));
    register_class(entry<CDND_DATA>("M.X.CDND_DATA"));
    register_class(entry<CDND_WINCTRL_KIND>("M.X.CDND_WINCTRL_KIND"));
    register_class(entry<CPICTTREEINFO>("M.X.CPICTTREEINFO"));
    register_class(entry<CGETPICTTREEINFO>("M.X.CGETPICTTREEINFO"));
}

} // namespace m::x
