#include "client/connection/end_of_process.h"

#include <chrono>
#include <thread>

#include "client/connection/connection_slot.h"
#include "client/connection/disconnect.h"
#include "client/connection/exit_process.h"
#include "console/service/service_mode.h"
#include "process/os/files_and_process.h"
#include "values/lines.h"

namespace client {

namespace {

// A reconnection holds the slot's lock until the next kernel answers, which may never happen. During that time there is no
// kernel to disconnect from, so this function gives up.
void take_leave() {
    TCONNECTIONSLOT& slot = Connection_Slot(0);
    while (!Try_Enter(slot.Lock)) {
        if (slot.State != TCONNECTIONSTATE::CONNECTED) return;
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    Disconnect(0, Farewell::send_and_wait);
    Leave(slot.Lock);
}

} // namespace

void End_Of_Process(std::int32_t code) {
    if (code == 0) take_leave();
    if (!mainservice::In_Service_Mode()) {
        cono::Put_Line("CLIENT - End of process retCode" + Exit_Code_Text(code), cono::Line_Kind::W);
    } else if (code == 0) {
        cono::Put_Line("CLIENT - End of process", cono::Line_Kind::I);
        mainservice::Report_Stopped(0);
    } else {
        cono::Put_Line("CLIENT - End of process with return code :" + Exit_Code_Text(code), cono::Line_Kind::E);
    }
    cono::Put_Line("ExitProcess - TerminateClient", cono::Line_Kind::E);
    os_services::Terminate_Self(code);
}

} // namespace client
