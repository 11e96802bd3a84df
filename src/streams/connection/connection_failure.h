// For the last exception handler of a job that sets up one connection. An error that a peer or a request causes must not end
// the process.
#pragma once

#include <string>
#include <string_view>

namespace ipc {

// Call it inside the handler. It writes an error line about the connection. Only exhausted memory counts as a crash of the
// task, which `task_name` names.
void report_connection_failure(const std::string& connection, std::string_view task_name);

} // namespace ipc
