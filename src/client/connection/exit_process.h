// Ends the process when the client decides that it must end.
#pragma once

#include <cstdint>
#include <string>

namespace client {

// Calls the exit callback. Without one, ends the process immediately.
void Exit_Process(std::int32_t code);

// Returns the code with its name, for example " 3 (KERNEL_ERROR)".
std::string Exit_Code_Text(std::int32_t code);

} // namespace client
