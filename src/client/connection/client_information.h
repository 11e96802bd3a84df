// What the process tells the kernel about itself: facts about the program when it connects, and its use of resources at regular
// intervals.
#pragma once

#include <atomic>
#include <string>

#include "values/nrcalendar/clock.h"

namespace client {

// Returns one line of JSON for the connect request: it describes the computer, the program, its command line and its log.
std::string Client_Info_Json();

// Sends the process's memory use, processor load and message counts. Throws a PROGRAM_ERROR if there is no connection. Only the
// watchdog calls it.
void Send_Client_Info();

// The time when the kernel first accepted this process; 0 before that.
inline std::atomic<nrcalendar::TTIME> First_Connect_Time = 0.0;

} // namespace client
