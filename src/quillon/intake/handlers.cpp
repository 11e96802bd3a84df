#include "quillon/intake/handlers.h"

#include "client/handlers.h"
#include "client/hooks.h"
#include "client/redundancy/change_over.h"
#include "quillon/databases/database_definitions.h"
#include "quillon/databases/redundancy_change.h"
#include "quillon/databases/start_up.h"
#include "quillon/intake/connects.h"
#include "quillon/intake/dispatcher.h"
#include "quillon/intake/on_handles.h"
#include "quillon/intake/refresh_request.h"
#include "quillon/tables/structures.h"
#include "quillon/tables/tables.h"

namespace handlers {

namespace {

void take_blob_request(const m::db::CDB_BLOB_CTRLMSG& message) { utility::Forward_Blob_Ctrl(message, 0); }

} // namespace

void Register_Process_Handlers() {
    using client::Register_Handler;
    Register_Handler<m::CANSCONNECT, utility::Handle_Ans_Connect>();
    Register_Handler<m::d::CSTRUCTMSG, utility::Handle_Struct_Msg>();
    Register_Handler<m::d::CDB_CONNECTDEFMSG, utility::On_Db_Connect_Def>();
    Register_Handler<m::d::CDB_TABLEMSG, utility::Handle_Table_Msg>();
    Register_Handler<m::CTRANSSTATUS, utility::On_Trans_Status>();
    Register_Handler<m::o::CITISALLMSG, utility::On_It_Is_All>();
    Register_Handler<m::db::CREFRESHTAB, utility::Handle_Refresh_Tab>();
    Register_Handler<m::db::CDB_BLOB_CTRLMSG, take_blob_request>();
    // In this order. The first may already connect to the next kernel; the second then ends what the old one has left, before
    // the new connect answer makes the process active again.
    Register_Handler<m::CCHANGERDSTATUS, rd::client::On_Change_RD_Status>();
    Register_Handler<m::CCHANGERDSTATUS, utility::Handle_Change_RD_Status>();
    Register_Handler<m::CCLIENTMODE, utility::Handle_Client_Mode>();
    client::Process_Hook = &utility::Dispatch_Db_Request;
}

} // namespace handlers
