// How the process ends in order, from whatever thread.
#pragma once

#include <cstdint>

namespace client {

// Takes leave of the kernel when the code is 0, says so in the log, and ends the process with this code. It does not wait
// for a connection that is being made.
[[noreturn]] void End_Of_Process(std::int32_t code);

} // namespace client
