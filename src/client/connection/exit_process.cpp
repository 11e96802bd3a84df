#include "client/connection/exit_process.h"

#include "client/dispatch/hooks.h"
#include "console/faults/fatal_report.h"
#include "foundation/text/numbers/image.h"
#include "process/os/files_and_process.h"

namespace client {

void Exit_Process(std::int32_t code) {
    if (const auto callback = Exit_Callback.load()) return callback(code);
    os_services::Terminate_Self(code);
}

std::string Exit_Code_Text(std::int32_t code) { return number::image(code) + " (" + errortolog::Error_Kind_Image(code) + ")"; }

} // namespace client
