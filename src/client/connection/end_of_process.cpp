#include "client/connection/end_of_process.h"

#include "client/connection/disconnect.h"
#include "client/connection/exit_process.h"
#include "console/service/service_mode.h"
#include "process/os/services.h"
#include "values/lines.h"

namespace client {

void End_Of_Process(std::int32_t code) {
    if (code == 0) Disconnect(0, Farewell::send_and_wait);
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
