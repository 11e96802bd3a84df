#include "quillon/tables/executors.h"

#include "quillon/tables/column_check.h"

namespace utility {

void Set_Table_Executors() {
    Set_Executor<m::db::CDB_CONNECTMSG, Exec_Db_Connect>();
    Set_Executor<m::db::CDB_CTRLMSG, Exec_Db_Ctrl>();
    renew_columns = Renew_Columns;
}

} // namespace utility
