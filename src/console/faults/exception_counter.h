// Counts the exceptions that the process throws, and stores the last twenty of them.
//
// Management consoles use the run-time-information object "RTI::ExceptionCount" with the commands "show", "reset",
// "starttrace", "stoptrace" and "showtrace". All exceptions are counted, also those of the C++ library, and also those that are
// caught. They are stored only while the trace is on.
#pragma once

namespace exceptmgmt {

// Called once, at the start of the program. Registers the object and starts to count.
void Install();

} // namespace exceptmgmt
