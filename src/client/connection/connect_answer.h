// The kernel's answer to the connect request: who this process is in the system, and what it starts with.
#pragma once

#include <cstdint>
#include <string_view>

#include "messages/m/connection.h"

namespace client {

// Under the slot's lock. False when the answer goes no further: the kernel has refused the process, or it is not the hot one of
// its group, and the process has turned to another.
bool On_Connect_Answer(const m::CANSCONNECT& answer);

// The system's default encoding of 8-bit text, the application's settings (XML), and properties, of which those named
// "cmdlinearg...." hold start arguments. An empty text is not read, and what cannot be read changes nothing.
void take_startup_data(std::uint8_t encoding, std::string_view application_data, std::string_view properties);

} // namespace client
