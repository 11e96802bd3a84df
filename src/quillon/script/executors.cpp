#include "quillon/script/executors.h"

namespace utility {

void Set_Script_Executors() {
    Set_Executor<m::db::CSQL_CONNECTMSG, Exec_Sql_Connect>();
    Set_Executor<m::db::CSQL_EXECDIRECT, Exec_Sql_Exec_Direct>();
    Set_Executor<m::db::CSQL_EXECPROC, Exec_Sql_Exec_Proc>();
    Set_Executor<m::db::CSQL_PREPARE, Exec_Sql_Prepare>();
    Set_Executor<m::db::CSQL_BINDIN, Exec_Sql_Bindin>();
    Set_Executor<m::db::CSQL_FETCH, Exec_Sql_Fetch>();
    Set_Executor<m::db::CSQL_SELECTMSG, Exec_Sql_Select>();
    Set_Executor<m::db::CDBTRANSACTIONCONTROL, Exec_Commit_Rollback>();
}

} // namespace utility
