// The last handler of a job that sets up one connection. What a peer or a request brings about must not end the process.
#pragma once

#include <string>
#include <string_view>

namespace ipc {

// Inside a handler: writes an error line about the connection. Exhausted memory alone is a crash, of the task with this name.
void report_connection_failure(const std::string& connection, std::string_view task_name);

} // namespace ipc
