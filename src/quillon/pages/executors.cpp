#include "quillon/pages/executors.h"

namespace utility {

void Set_Page_Executors() {
    Set_Executor<m::o::CGETDBP, Exec_Browser_Open>();
    Set_Executor<m::o::CDBPCTRL, Exec_Page_Control>();
    Set_Executor<m::o::DBSNV, Exec_Page_Edit>();
    Set_Executor<m::db::CREFRESHTAB, Exec_Browser_Refresh>();
    Set_Executor<m::db::CPG_CONNECTMSG, Exec_Pg_Connect>();
    Set_Executor<m::db::CPG_CTRLMSG, Exec_Pg_Ctrl>();
}

} // namespace utility
