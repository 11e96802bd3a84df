// The end of the process as the client brings it about.
#pragma once

#include <cstdint>
#include <string>

namespace client {

// Through the exit callback, else at once.
void Exit_Process(std::int32_t code);

// " 3 (KERNEL_ERROR)"
std::string Exit_Code_Text(std::int32_t code);

} // namespace client
