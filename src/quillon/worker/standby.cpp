#include "quillon/worker/standby.h"

#include "quillon/nrstruct_sql/connection.h"
#include "quillon/state/db_log.h"
#include "quillon/state/process_state.h"

namespace utility {

void Go_Standby(WorkerConnection& worker) {
    if (Process_Is_Active()) return;
    TCONDETAIL& con = worker.con;
    Db_Trace(con, "GOING STANDBY BEG");
    commit_pending_changes(con);
    {
        const synchro::Guard guard(con.database->connect_lock);
        Db_Trace(con, "GOING STANDBY lock BEG");
        CloseDatabase(con, true);
    }
    Db_Trace(con, "GOING STANDBY lock END");
    Note_Standby(con);
    Reset_Request_State(con); // so that the waiting time does not count as a slow request
    worker.Connect_With_Retries(Attempts::several, "Reconnect after redundancy change");
    Db_Trace(con, "GOING STANDBY END");
}

} // namespace utility
