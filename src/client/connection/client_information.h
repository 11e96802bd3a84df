// What the process tells the kernel of itself: once about the program, then again and again how it is.
#pragma once

#include <atomic>
#include <string>

#include "values/nrcalendar/clock.h"

namespace client {

// One line of JSON, for the connect request: the computer, the program, its command line and its log.
std::string Client_Info_Json();

// Memory, load and traffic of the process, which must be connected. Only the watchdog sends it.
void Send_Client_Info();

// When the kernel has first accepted this process; 0 before that.
inline std::atomic<nrcalendar::TTIME> First_Connect_Time = 0.0;

} // namespace client
