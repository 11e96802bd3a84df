#include "streams/connection/connection_failure.h"

#include <exception>

#include "console/faults/fatal_report.h"
#include "process/diagnostics/assertions.h"
#include "values/lines.h"

namespace ipc {

void report_connection_failure(const std::string& connection, std::string_view task_name) {
    const assertutils::Occurrence raised = assertutils::occurrence();
    if (raised.name == "STORAGE_ERROR") {
        errortolog::Task_Crash(errortolog::ERROR_KIND::THREAD_CRASH, std::current_exception(), task_name);
    }
    cono::Put_Line(connection + " has failed. Message = " + raised.name + " " + raised.message, cono::Line_Kind::E);
}

} // namespace ipc
