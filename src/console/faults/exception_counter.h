// How many exceptions the process has raised, and the last twenty of them.
//
// Management consoles ask the run-time-information object "RTI::ExceptionCount": "show", "reset", "starttrace", "stoptrace",
// "showtrace". Every exception counts, also the C++ library's, whether it is handled or not.
#pragma once

namespace exceptmgmt {

// Start of the unit: registers the object and begins to count. Called once.
void Install();

} // namespace exceptmgmt
