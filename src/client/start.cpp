#include "client/start.h"

#include <memory>
#include <mutex>
#include <stop_token>

#include "client/alloc_trace.h"
#include "client/connection/receive.h"
#include "client/connection/watchdog.h"
#include "client/dispatch/debug_settings.h"
#include "client/dispatch/dispatch.h"
#include "client/dispatch/handlers.h"
#include "client/dispatch/message_processing.h"
#include "client/dispatch/message_queue.h"
#include "client/put_line.h"
#include "client/redundancy/broadcast.h"
#include "client/redundancy/redundancy.h"
#include "client/transactions/answer_delivery.h"
#include "client/transactions/listing.h"
#include "client/transactions/transaction_store.h"
#include "messages/core/class_registry.h"
#include "platform/thread.h"
#include "process/diagnostics/debug_categories.h"
#include "process/diagnostics/run_time_information.h"
#include "process/threads/forced_end.h"
#include "process/threads/periodic_actions.h"
#include "streams/core/thread_pools.h"

namespace client {

namespace {

struct Tasks {
    std::mutex Start_Lock; // guards what follows; never take the lock of a connection slot while you hold this one
    platform::Thread processing;
    platform::Thread watchdog;
    std::stop_source watchdog_stop;
};

Tasks& tasks() {
    static Tasks& all = *new Tasks;
    return all;
}

} // namespace

void Start_Up() {
    messages::register_class(messages::entry_for_name_only<CEXECRUNNABLEACTION>("CLIENT.CEXECRUNNABLEACTION"));
    messages::register_class(messages::entry_for_name_only<transstore::data::CSPECMSG_UNREGISTERCONTEXT>(
        "TRANSSTORE.DATA.CSPECMSG_UNREGISTERCONTEXT"));
    Handler_Count_Category = debuginfo::Register("DBG.MSG_HANDLER_COUNT");
    Category = debuginfo::Register("DBG.CLIENT");
    broadcast::Start_Up();
    rd::Start_Up();
    dstranshandler::Initialize();
    Register_Handler<m::CSETDEBUGINFO, On_Set_Debug_Info>();
    rti::executive::Register(std::make_shared<CRTIP_CLIENTTRANSACTIONS>());
    rti::executive::Register(std::make_shared<CRTIP_ALLOCTRACE>());
}

void Init_Queue_Once() {
    const std::scoped_lock guard(tasks().Start_Lock);
    taskpool_pools::Create_Pools();
}

void Start_Tasks() {
    Tasks& all = tasks();
    const std::scoped_lock guard(all.Start_Lock);
    taskpool_pools::Create_Pools();
    periodic_actions::Enable(true);
    if (!all.processing.joinable()) all.processing = {"procmess_tsk", 12'000'000, TProcesMessage_Task};
    if (!all.watchdog.joinable()) {
        all.watchdog_stop = {};
        all.watchdog = {"S2136b", 128'000, [stop = all.watchdog_stop.get_token()] { tSendWatchDog_Task(0, stop); }};
    }
    gptask::Start();
}

void Start_Broadcast() {
    static std::once_flag started;
    std::call_once(started, [] {
        Start_Tasks();
        broadcast::Receive_Hook = &Broadcast_Receive;
        broadcast::Open();
    });
}

void Stop_Tasks() {
    Tasks& all = tasks();
    const std::scoped_lock guard(all.Start_Lock);
    if (!all.processing.joinable()) return;
    Message_Queue().Put({}, 0);
    all.watchdog_stop.request_stop();
    all.watchdog.join();
    taskpool_pools::Free_Pools();
    periodic_actions::Enable(false);
    all.processing.join();
    gptask::Stop();
}

} // namespace client
