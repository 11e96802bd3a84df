#include "quillon/intake/handlers.h"

#include <cstdint>
#include <utility>

#include "client/dispatch/channel_handlers.h"
#include "client/dispatch/handlers.h"
#include "client/dispatch/hooks.h"
#include "client/redundancy/change_over.h"
#include "quillon/blobs/dbblobreadwrite.h"
#include "quillon/databases/database_definitions.h"
#include "quillon/databases/redundancy_change.h"
#include "quillon/databases/start_up.h"
#include "quillon/diagnostics/harkcmd.h"
#include "quillon/intake/connects.h"
#include "quillon/intake/dispatcher.h"
#include "quillon/intake/on_handles.h"
#include "quillon/intake/ping_reply.h"
#include "quillon/intake/refresh_request.h"
#include "quillon/reports/calltabtrigger.h"
#include "quillon/tables/object_notices.h"
#include "quillon/tables/structures.h"
#include "quillon/tables/table_information.h"
#include "quillon/tables/table_test.h"
#include "quillon/tables/tables.h"
#include "quillon/worker/dbctx.h"

namespace handlers {

namespace {

void take_blob_request(const m::db::CDB_BLOB_CTRLMSG& message) {
    dbblobreadwrite::Handle_Request(message, utility::Forward_Blob_Ctrl);
}

// Registers a handler that may have to answer on the channel of its message. If it is registered twice, it is still called only
// once, like other handlers.
template <class Message, auto handler>
void Register_Channel_Handler() {
    static bool is_registered = false;
    if (std::exchange(is_registered, true)) return;
    unicomdisp::Register(typeid(Message), [](const unicom::TCOMCHANNELHANDLE& channel, const m::CMESSAGE& message,
                                             std::int32_t) { handler(channel, static_cast<const Message&>(message)); });
}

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
    // The first handler disconnects from the kernel. The second one closes what the kernel's clients have open.
    Register_Handler<m::CCHANGERDSTATUS, rd::client::On_Change_RD_Status>();
    Register_Handler<m::CCHANGERDSTATUS, utility::Handle_Change_RD_Status>();
    Register_Handler<m::CCLIENTMODE, utility::Handle_Client_Mode>();
    Register_Handler<m::o::CNEWSTATUS, utility::Handle_New_Status>();
    Register_Handler<m::o::COBJECTDELETE, utility::Handle_Object_Delete>();
    Register_Handler<m::db::CDB_TESTMSG, utility::Handle_Test_Request>();
    Register_Handler<m::db::CDB_GETTABLEDEFMSG, utility::Handle_Table_Def_Request>();
    Register_Handler<m::CCOMMANDMESS, harkcmd::Handle_Command>();
    Register_Handler<m::vct::CGETSUPPORTEDCOMANDS, harkcmd::Handle_Get_Supported>();
    Register_Handler<m::ping::CPING, ping_reply::On_Ping>();
    Register_Handler<m::ping::CPINGUNI, ping_reply::On_Ping_Uni>();
    Register_Channel_Handler<m::db::CDBCTX_SETPARAMS, dbctx::Handle_Set_Params>();
    Register_Channel_Handler<m::registertabtrigger::CREGISTERTABTRIGGER, calltabtrigger::Register_Tab_Trigger>();
    client::Process_Hook = &utility::Dispatch_Db_Request;
    client::Kernel_Left_Hook = &utility::Abort_Earlier_Clients;
}

} // namespace handlers
