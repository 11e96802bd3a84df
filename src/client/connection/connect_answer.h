// Handles the kernel's answer to the connect request. The answer contains the identity of the process in the system, and its
// startup data.
#pragma once

#include <cstdint>
#include <string_view>

#include "messages/m/connection.h"

namespace client {

// Call it under the slot's lock. Returns false if the answer must not be passed on to other handlers: either the kernel has
// refused the process, or the kernel is not the hot one of its group and the process has left it for another kernel.
bool On_Connect_Answer(const m::CANSCONNECT& answer);

// Applies the startup data: the system's default encoding of 8-bit text, the application's settings (XML), and the properties.
// The properties whose names begin with "cmdlinearg." contain start arguments. An empty text is ignored, and data that cannot
// be read changes nothing.
void take_startup_data(std::uint8_t encoding, std::string_view application_data, std::string_view properties);

} // namespace client
