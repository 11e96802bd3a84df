// Ends the process in an orderly way. Any thread may call this.
#pragma once

#include <cstdint>

namespace client {

// Ends the process with this exit code and writes the code to the log. With code 0, the process first disconnects from the
// kernel. This function does not wait for a connection attempt that is in progress.
[[noreturn]] void End_Of_Process(std::int32_t code);

} // namespace client
