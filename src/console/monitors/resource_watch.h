// The resource watch: lists the locks, events and mutexes of the process, and where in the code they were created.
//
// Management consoles use the run-time-information object "RTI:CRTIP_ResourceWatch": the command "info" shows the number of
// objects of each type, and "list" shows the objects. The output goes to the console.
#pragma once

namespace resourcewatch_rtm {

// Called once, before there is a second thread. Objects that were created before are not listed.
void Start();

} // namespace resourcewatch_rtm
